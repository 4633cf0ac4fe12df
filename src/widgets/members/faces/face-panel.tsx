import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { type CameraTrouble, openFaceCamera } from '../../../services/cameras/face-camera';
import { setting } from '../../../services/shell/stored-settings';
import { TouchButton } from '../../kit/touch-button';
import { FaceIcon } from './face-icon';
import styles from './faces.module.css';

interface FacePanelProps {
  /** What the camera is started for, and what is read until then. */
  label: string;
  hint: string;
}

/** The place of the face camera in a form or beside a list, with the button that starts it. It fills its place. */
export const FacePanel = observer(function FacePanel({ label, hint }: FacePanelProps) {
  const [trouble, setTrouble] = useState<CameraTrouble | null>(null);
  const isOn = setting('face_recognition_enabled');
  return (
    <div className={styles.panel}>
      <div className={styles.view} data-off={!isOn || undefined} role={trouble ? 'alert' : undefined}>
        <FaceIcon size={36} />
        <b>{isOn ? (trouble?.message ?? hint) : S('member_management.face_not_enabled_msg')}</b>
        {isOn && trouble && <span>{trouble.hint}</span>}
      </div>
      <TouchButton wide size="small" disabled={!isOn} icon={<FaceIcon size={20} />} onClick={() => setTrouble(openFaceCamera())}>
        {isOn ? label : S('member_management.face_feature_disabled')}
      </TouchButton>
    </div>
  );
});
