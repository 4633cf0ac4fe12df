import { shared } from '../../utils/registry';
import { LossPreventionService } from '../loss-prevention/loss-prevention-service';
import { AuthService } from '../session/auth-service';

/** Who redeems something or hands it over, as the server notes it: the same account at another till is somebody else. */
export function whoHere(): string {
  const name = shared(AuthService).currentUser?.userName ?? 'POS';
  const { deviceSeq } = shared(LossPreventionService);
  return deviceSeq === null ? name : `${name} ${deviceSeq}`;
}
