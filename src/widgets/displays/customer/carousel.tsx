import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import type { ShownMedia } from '../../../services/displays/display-messages';
import { PictureIcon } from '../../shell/icons';
import styles from './carousel.module.css';
import type { ViewProps } from './customer-window';
import { useRetries } from './retries';

/** The shop's pictures and videos in turn; a greeting where it has none. */
export const Carousel = observer(function Carousel({ view, texts }: ViewProps) {
  const { media, turn, settings } = view;
  if (!media.length) return <div className={styles.greeting}>{texts.textWelcome}</div>;
  // The one before stays below until the next has come up over it.
  const turns = turn > 0 && media.length > 1 ? [turn - 1, turn] : [turn];
  return (
    <div className={styles.carousel}>
      {turns.map((each) => {
        const shown = media[each % media.length]!;
        const Slide = shown.type === 'video' ? Video : Picture;
        return <Slide key={`${each} ${shown.url}`} url={shown.url} seconds={settings.carouselInterval} isCurrent={each === turn} isOnly={media.length === 1} end={view.showNext} trouble={texts.textVideoUnavailable} />;
      })}
    </div>
  );
});

interface SlideProps extends Pick<ShownMedia, 'url'> {
  seconds: number;
  isCurrent: boolean;
  /** It has no other to make room for. */
  isOnly: boolean;
  end: () => void;
  /** What stands in place of a video that cannot be played. */
  trouble: string;
}

/** Makes room for the next one after so many seconds. */
function useTurn(isCounting: boolean, seconds: number, end: () => void): void {
  useEffect(() => {
    if (!isCounting) return;
    const timer = setTimeout(end, Math.max(1, seconds) * 1000);
    return () => clearTimeout(timer);
  }, [isCounting, seconds, end]);
}

function Picture({ url, seconds, isCurrent, isOnly, end }: SlideProps) {
  const [state, setState] = useState<'coming' | 'shown' | 'broken'>('coming');
  useTurn(isCurrent && !isOnly, seconds, end);
  const attempt = useRetries(isOnly && state === 'broken');
  return (
    <div className={styles.slide} data-shown={state !== 'coming' || undefined}>
      {state === 'broken' && <PictureIcon />}
      <img key={attempt} src={url} alt="" draggable={false} hidden={state === 'broken'} onLoad={() => setState('shown')} onError={() => setState('broken')} />
    </div>
  );
}

function Video({ url, seconds, isCurrent, isOnly, end, trouble }: SlideProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [state, setState] = useState<'coming' | 'shown' | 'broken'>('coming');
  useTurn(isCurrent && !isOnly && state === 'broken', seconds, end);
  const attempt = useRetries(isOnly && state === 'broken');
  const begin = (): void => {
    setState('shown');
    void play(video.current!);
  };
  const toggle = (): void => {
    if (video.current?.paused) void play(video.current);
    else video.current?.pause();
  };
  return (
    <div className={styles.slide} data-shown={state !== 'coming' || undefined}>
      {state === 'broken' && trouble}
      <video key={attempt} ref={video} src={url} preload="auto" playsInline hidden={state === 'broken'} loop={isOnly} onClick={toggle} onLoadedData={begin} onEnded={end} onError={() => setState('broken')} />
    </div>
  );
}

/** A browser that plays no sound before somebody has touched the page plays it without. */
async function play(video: HTMLVideoElement): Promise<void> {
  try {
    await video.play();
  } catch {
    video.muted = true;
    await video.play().catch(() => undefined);
  }
}
