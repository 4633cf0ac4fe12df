import { observer } from 'mobx-react-lite';
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react';
import { fileUrl } from '../../platform/files';
import { ImageCacheService } from '../../services/pictures/image-cache-service';
import { shared } from '../../utils/registry';
import { Wheel } from '../kit/wheel';
import { PictureIcon } from '../shell/icons';
import styles from './smart-image.module.css';

export interface SmartImageProps {
  /** A file of the till, or an http(s) address. */
  image: string | null | undefined;
  width?: number;
  height?: number;
  fit?: 'cover' | 'contain';
  radius?: number;
  /** Stands in where there is no picture to show. */
  errorView?: ReactNode;
}

/** The picture of a product, wherever it is kept. Without a size it fills what it stands in. */
export const SmartImage = observer(function SmartImage({ image, width, height, fit = 'cover', radius, errorView }: SmartImageProps) {
  const reference = image?.trim() ?? '';
  const known = shared(ImageCacheService).known(reference);
  const path = known && known.replace(/^file:\/\//, '');
  const [broken, setBroken] = useState('');

  const box = { width, height, borderRadius: radius };
  if (path && path !== broken) {
    const reject = () => {
      shared(ImageCacheService).reportBroken(path);
      setBroken(path);
    };
    return <img className={styles.box} style={{ ...box, objectFit: fit }} src={fileUrl(path)} alt="" loading="lazy" decoding="async" draggable={false} onError={reject} />;
  }
  if (path === undefined) return <Awaited reference={reference} box={box} />;
  if (errorView !== undefined) return errorView;
  return (
    <div className={styles.box} style={box}>
      <PictureIcon size={width && height ? (width + height) / 8 : 24} />
    </div>
  );
});

/** Stands in for a picture that is not here yet, and sends for it once it comes near the screen. */
function Awaited({ reference, box }: { reference: string; box: CSSProperties }) {
  const view = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const watch = new IntersectionObserver(
      (changes) => {
        if (!changes.some(({ isIntersecting }) => isIntersecting)) return;
        watch.disconnect();
        void shared(ImageCacheService).getImagePath(reference);
      },
      { rootMargin: '200px' },
    );
    watch.observe(view.current!);
    return () => watch.disconnect();
  }, [reference]);
  return (
    <div ref={view} className={styles.box} style={box}>
      <Wheel size={20} />
    </div>
  );
}

