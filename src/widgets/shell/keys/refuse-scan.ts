import { S } from '../../../l10n/localization-service';
import { SoundService } from '../../../services/voice/sound-service';
import { shared } from '../../../utils/registry';
import { CenteredToast } from '../messages/centered-toast';

/** Nobody looks at the screen while goods go past the scanner. */
export function refuseScan(): void {
  void shared(SoundService).playProductNotFound();
  CenteredToast.error(S('shell.scan_refused'));
}
