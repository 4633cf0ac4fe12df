/*
 * Edits the picture of an image element: shows the current one with its file name, lets it be
 * removed or replaced, and lists printing tips. A chosen file first goes through keepLabelPicture,
 * and the path that comes back is written through editor.edit. Removing sets the path to null.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { LabelElementConfig } from '../../models/saved-label-template';
import { fileUrl } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { TouchButton } from '../kit/touch-button';
import { chooseFile } from '../kit/workbook';
import { CloseIcon, InfoIcon, PictureIcon } from '../shell/icons';
import { MessageBar } from '../shell/messages/message-bar';
import type { LabelEditor } from './label-editor';
import { keepLabelPicture } from './label-pictures';
import styles from './property-panel.module.css';

interface ImagePropertiesProps {
  editor: LabelEditor;
  element: LabelElementConfig;
}

export const ImageProperties = observer(function ImageProperties({ editor, element: { imagePath } }: ImagePropertiesProps) {
  const choose = async (): Promise<void> => {
    try {
      const file = await chooseFile('.png,.jpg,.jpeg,.bmp');
      // Without a file there is nothing to keep, and the element stays as it is.
      if (file) editor.edit({ imagePath: await keepLabelPicture(file) });
    } catch (error) {
      // A failure while choosing or keeping the file ends here before edit is reached, so the
      // former picture stays.
      debugLog(`❌ 选择图片失败: ${errorText(error)}`);
      MessageBar.show(`${S('label_editor.select_image_failed')}: ${errorText(error)}`, { kind: 'error', seconds: 6 });
    }
  };
  // The key on Picture ties it to the path: a new path mounts a new Picture, which forgets that
  // the last one failed to load. The name shown is the part after the last slash, so
  // pictures/logo.png reads logo.png.
  return (
    <>
      <h3>{S('label_editor.image_properties')}</h3>
      <span>{S('label_editor.image_file')}</span>
      {imagePath && (
        <>
          <div className={styles.picture}>
            <Picture key={imagePath} path={imagePath} />
            <button type="button" aria-label={S('label_editor.delete')} onClick={() => editor.edit({ imagePath: null })}>
              <CloseIcon size={20} />
            </button>
          </div>
          <span className={styles.file}>{imagePath.split('/').at(-1)}</span>
        </>
      )}
      <TouchButton wide icon={<PictureIcon size={20} />} onClick={choose}>
        {S(imagePath ? 'label_editor.change_image' : 'label_editor.select_image')}
      </TouchButton>
      <div className={styles.tips}>
        <b>
          <InfoIcon size={18} />
          {S('label_editor.image_print_tips')}
        </b>
        {(['label_editor.image_tip_png', 'label_editor.image_tip_bw', 'label_editor.image_tip_contrast'] as const).map((tip) => (
          <p key={tip}>• {S(tip)}</p>
        ))}
      </div>
    </>
  );
});

/**
 * Falls back to an icon when the image can't be loaded. Nothing sets isGone back, so it takes a
 * new mount to try again.
 */
const Picture = ({ path }: { path: string }) => {
  const [isGone, setGone] = useState(false);
  return isGone ? <PictureIcon size={40} /> : <img src={fileUrl(path)} alt="" onError={() => setGone(true)} />;
};
