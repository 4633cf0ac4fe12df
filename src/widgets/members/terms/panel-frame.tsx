import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { inOwnWords } from '../../../l10n/known-phrases';
import { S } from '../../../l10n/localization-service';
import { errorText } from '../../../utils/error-text';
import type { Latest } from '../../kit/latest';
import { FailureNotice } from '../../kit/notice';
import { Panel } from '../../kit/panel';
import { Wheel } from '../../kit/wheel';
import styles from './panel-frame.module.css';

interface PanelFrameProps<Row> {
  icon: ReactNode;
  title: ReactNode;
  /** At the end of the title's line. */
  actions: ReactNode;
  list: Latest<readonly Row[]>;
  reload: () => unknown;
  /** Stands in for rows where there are none. */
  empty: ReactNode;
  children: (rows: readonly Row[]) => ReactNode;
}

/** A panel that shows all of a short list: title and buttons above; what it waits for, or why it can't be read, in its place. */
export const PanelFrame = observer(function PanelFrame<Row>({ icon, title, actions, list, reload, empty, children }: PanelFrameProps<Row>) {
  const { answer, error, isLoading } = list;
  const content = (): ReactNode => {
    if (answer) return answer.length ? children(answer) : empty;
    if (error) return <FailureNotice error={error} retry={reload} />;
    return isLoading && <Wheel size={40} />;
  };
  return (
    <Panel icon={icon} title={title} actions={actions}>
      {answer && error !== null && (
        <p className={styles.failure} role="alert">
          {S('common.load_failed')}: {inOwnWords(errorText(error))}
        </p>
      )}
      <div className={styles.content} data-empty={!answer?.length || undefined}>
        {content()}
      </div>
    </Panel>
  );
});
