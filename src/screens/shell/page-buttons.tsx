/*
 * Draws one button for each page of the main frame and fits their labels into the measured width
 * of the row. A tap either switches the frame to the page or, without the right to it, shows a
 * short warning.
 */
import { useElementSize } from '@mantine/hooks';
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import type { MainFrame } from './main-frame';
import styles from './page-buttons.module.css';
import { type FramePage, mayOpen, pages } from './pages';

/**
 * Used for the layout and for the width calculation alike, so that both go by the same distance.
 */
const gap = 4;

export const PageButtons = observer(function PageButtons({ frame }: { frame: MainFrame }) {
  const { ref, width } = useElementSize();
  const fontSize = labelSize(
    pages.map(({ label }) => S(label)),
    (width - gap * pages.length) / pages.length,
  );
  return (
    <nav ref={ref} className={styles.buttons} style={{ gap, fontSize }}>
      {pages.map((page) => {
        // The current page is tested first, so it keeps its look even if the right to it is
        // missing. A closed page stays tappable, because the tap explains the refusal.
        const look = page === frame.current ? styles.current : mayOpen(page) ? styles.open : styles.closed;
        return (
          <button type="button" key={page.name} className={look} aria-current={page === frame.current} onClick={() => open(frame, page)}>
            {S(page.label)}
          </button>
        );
      })}
    </nav>
  );
});

function open(frame: MainFrame, page: FramePage): void {
  if (mayOpen(page)) frame.switchPage(page);
  else MessageBar.show(S('shell.no_page_right', { page: S(page.label) }), { kind: 'warning', seconds: 2 });
}

const canvas = document.createElement('canvas').getContext('2d')!;
const trialSize = 20;

/** As large as the buttons allow; a longer label has a wider button, and all of them must fit. */
function labelSize(labels: readonly string[], buttonWidth: number): number {
  // The wish is 28% of the button width, held between 14 and 24. The 14 is no floor for the
  // result: the last line may go below it when the labels would not fit.
  const size = Math.min(Math.max(buttonWidth * 0.28, 14), 24);
  canvas.font = `700 ${trialSize}px ${getComputedStyle(document.body).fontFamily}`;
  // Label widths at the trial size, divided by that size, give the row's width per pixel of type.
  // If eight labels measure 640 in all, this is 32; buttons 50 wide then allow 47 * 8 / 32 =
  // 11.75, which wins over 14.
  const whole = labels.reduce((sum, label) => sum + canvas.measureText(label).width, 0) / trialSize;
  return Math.min(size, (Math.max(buttonWidth - 3, 0) * labels.length) / whole);
}
