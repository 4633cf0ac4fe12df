import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { FaceCamera } from '../../../services/cameras/face-camera';
import { BlobPicture } from '../../kit/blob-picture';
import { usePageShown } from '../../shell/layers/page-shown';
import { FaceIcon } from './face-icon';
import styles from './faces.module.css';

/** The camera that looks at members, off again when whatever shows it is left. */
export function useFaceCamera(): FaceCamera {
  const [camera] = useState(() => new FaceCamera());
  usePageShown(() => () => camera.stop());
  return camera;
}

interface FaceViewProps {
  camera: FaceCamera;
  /** Stands there while it shows nothing. */
  photo?: Blob | null;
  /** What is read where there is nothing to see. */
  hint: ReactNode;
  isOff?: boolean;
  iconSize?: number;
}

/** What the camera sees, or why it sees nothing. */
export const FaceView = observer(function FaceView({ camera, photo, hint, isOff, iconSize = 36 }: FaceViewProps) {
  const picture = camera.picture ?? photo;
  if (picture) return <BlobPicture picture={picture} className={styles.picture} />;
  const trouble = isOff ? null : camera.trouble;
  return (
    <div className={styles.view} data-off={isOff || undefined} role={trouble ? 'alert' : undefined}>
      <FaceIcon size={iconSize} />
      <b>{trouble?.message ?? hint}</b>
      {trouble && <span>{trouble.hint}</span>}
    </div>
  );
});
