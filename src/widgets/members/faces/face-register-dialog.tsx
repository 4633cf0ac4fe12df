/*
 * Shows the member's camera until it holds a picture, then sends that picture to registerFace and
 * closes with true once it is accepted. The exported function opens the dialog through ask and
 * turns its answer into a plain boolean, so leaving without an answer counts as false. The camera
 * comes from useFaceCamera, which also stops it; this dialog has to start it.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { registerFace } from '../../../services/members/register-face';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { MessageBar } from '../../shell/messages/message-bar';
import { FaceIcon } from './face-icon';
import { FaceView, useFaceCamera } from './face-view';
import styles from './faces.module.css';

/** Takes a picture by which the till knows a member; answers whether there is a new one. */
export const showFaceRegisterDialog = async (member: Member): Promise<boolean> => (await ask(FaceRegisterDialog, { member }, { dismissible: false })) === true;

const FaceRegisterDialog = observer(function FaceRegisterDialog({ member, close }: { member: Member } & DialogProps<boolean>) {
  const camera = useFaceCamera();
  // The void keeps the promise of start from being returned, since React takes what an effect
  // returns for its cleanup. The hook keeps one camera per dialog, so drawing again does not start
  // it anew.
  useEffect(() => void camera.start(), [camera]);
  const { picture } = camera;
  const wanted = S('faces.align_of', { name: member.name });
  // The picture is there for certain, as the button that calls this is drawn only with one. A
  // refusal leaves the dialog open with its reason in the message bar, so register can be pressed
  // again.
  const register = async (): Promise<void> => {
    const refused = await registerFace(member, picture!);
    if (refused === null) close(true);
    else MessageBar.show(S('faces.not_registered', { reason: refused }), { kind: 'error' });
  };
  const actions = (
    <>
      <TouchButton onClick={() => close(false)}>{S('common.cancel')}</TouchButton>
      {picture && (
        <TouchButton kind="primary" onClick={register}>
          {S('member_management.face_register_btn')}
        </TouchButton>
      )}
    </>
  );
  return (
    <DialogFrame title={S('member_management.register_face', { name: member.name })} icon={<FaceIcon size={26} />} width={700} height={600} actions={actions} onClose={() => close(false)}>
      <div className={styles.panel}>
        <FaceView camera={camera} hint={camera.isOn ? wanted : S('faces.opening')} iconSize={64} />
        {picture && <b className={styles.wanted}>{wanted}</b>}
      </div>
    </DialogFrame>
  );
});
