import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { setting } from '../../../services/shell/stored-settings';
import { TouchButton } from '../../kit/touch-button';
import { CameraIcon, StopIcon, TrashIcon } from '../../shell/icons';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { FaceIcon } from './face-icon';
import { FaceView, useFaceCamera } from './face-view';
import styles from './faces.module.css';

interface FacePanelProps {
  /** What the camera is started for, and what is read until then. */
  label: string;
  hint: string;
  /** Where a picture is taken: the last one, until the camera is started again. */
  photo?: Blob | null;
  onPhoto?: (photo: Blob | null) => void;
}

/** The place of the face camera in a form or beside a list, with the button that starts it. It fills its place. */
export const FacePanel = observer(function FacePanel({ label, hint, photo, onPhoto }: FacePanelProps) {
  const camera = useFaceCamera();
  const isOn = setting('face_recognition_enabled');
  const start = (): Promise<void> => {
    onPhoto?.(null);
    return camera.start();
  };
  const take = (): void => {
    onPhoto?.(camera.picture);
    camera.stop();
    CenteredToast.success(S('member_management.face_capture_success'));
  };
  const wait = camera.isOn ? S('member_management.face_align_hint') : hint;
  return (
    <div className={styles.panel}>
      <FaceView camera={camera} photo={photo} hint={isOn ? wait : S('member_management.face_not_enabled_msg')} isOff={!isOn} />
      {camera.isOn ? (
        <div className={styles.buttons}>
          <TouchButton size="small" kind="danger" icon={<StopIcon size={20} />} onClick={() => camera.stop()}>
            {S('member_management.face_stop_btn')}
          </TouchButton>
          {onPhoto && (
            <TouchButton size="small" kind="go" disabled={!camera.picture} icon={<CameraIcon size={20} />} onClick={take}>
              {S('member_management.face_take_photo')}
            </TouchButton>
          )}
        </div>
      ) : (
        <div className={styles.buttons}>
          <TouchButton wide size="small" disabled={!isOn} icon={<FaceIcon size={20} />} onClick={start}>
            {isOn ? label : S('member_management.face_feature_disabled')}
          </TouchButton>
          {photo && (
            <TouchButton kind="softDanger" size="small" icon={<TrashIcon size={20} />} onClick={() => onPhoto?.(null)}>
              {S('member_management.delete_face')}
            </TouchButton>
          )}
        </div>
      )}
    </div>
  );
});
