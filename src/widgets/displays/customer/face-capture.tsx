/*
 * Draws the cover for face login and registration from one ShownFace and keeps no state of its
 * own. A single word for the state is worked out first, and the prompt and the data-state
 * attribute follow from it.
 */
import type { DisplayTexts } from '../../../services/displays/display-messages';
import { Wheel } from '../../kit/wheel';
import { CheckIcon, CloseIcon } from '../../shell/icons';
import { filled } from './amounts';
import type { ShownFace } from './customer-view';
import styles from './face-capture.module.css';

interface FaceCaptureProps {
  face: ShownFace;
  texts: DisplayTexts;
  direction: 'ltr' | 'rtl';
}

/** Over everything else: customers see themselves as the camera does, and whether they were recognised. */
export function FaceCapture({ face: { frameData, faceDetected, mode, result }, texts, direction }: FaceCaptureProps) {
  // A result outranks the preview: once it is there, it no longer matters for the state whether a
  // face is seen.
  const state = result ? (result.success ? 'known' : 'unknown') : faceDetected ? 'seen' : 'looking';
  // All four prompts are worked out before one is picked, so the result may be null here. An empty
  // message falls back to the general text as well.
  const prompt = { known: texts.textFaceKnown, unknown: result?.message || texts.textFaceUnknown, seen: texts.textFacePrompt, looking: texts.textFacePrompt }[state];
  return (
    <div className={styles.cover} dir={direction} role="status" data-state={state}>
      <b>{mode === 'login' ? texts.textFaceLogin : texts.textFaceRegister}</b>
      <p>{prompt}</p>
      <div className={styles.frame}>
        {frameData ? <img src={`data:image/jpeg;base64,${frameData}`} alt="" /> : !result && <Wheel size={64} />}
        {state === 'seen' && <i />}
        {result && (
          <span className={styles.result}>
            {result.success ? <CheckIcon /> : <CloseIcon />}
            {result.memberName && filled(texts.textFaceWelcome, { name: result.memberName })}
          </span>
        )}
      </div>
      <small>{faceDetected ? texts.textFaceSeen : texts.textFaceUnseen}</small>
    </div>
  );
}
