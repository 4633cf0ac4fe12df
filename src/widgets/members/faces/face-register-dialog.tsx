import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { openFaceCamera } from '../../../services/cameras/face-camera';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { FaceIcon } from './face-icon';
import styles from './faces.module.css';

/** Takes a picture by which the till knows a member; answers whether there is a new one. */
export const showFaceRegisterDialog = async (member: Member): Promise<boolean> => (await ask(FaceRegisterDialog, { member }, { dismissible: false })) === true;

function FaceRegisterDialog({ member, close }: { member: Member } & DialogProps<boolean>) {
  const [{ message, hint }] = useState(openFaceCamera);
  const actions = <TouchButton onClick={() => close(false)}>{S('common.cancel')}</TouchButton>;
  return (
    <DialogFrame title={S('member_management.register_face', { name: member.name })} icon={<FaceIcon size={26} />} width={700} height={600} actions={actions} onClose={() => close(false)}>
      <div className={styles.view} role="alert">
        <FaceIcon size={64} />
        <b>{message}</b>
        <span>{hint}</span>
      </div>
    </DialogFrame>
  );
}
