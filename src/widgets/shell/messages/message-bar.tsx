import { type NoticeKind, Notices, tell } from '../../../services/shell/notices';
import { shared } from '../../../utils/registry';

/** What a page or a dialog tells: a notice like those of the services, one of each kind at a time. */
export const MessageBar = {
  show: (message: string, options: { kind?: NoticeKind; seconds?: number } = {}): void => void tell(message, options),

  /** Before its time is over: when it no longer holds. */
  hide: (kind: NoticeKind): void => shared(Notices).takeBack(kind),
};
