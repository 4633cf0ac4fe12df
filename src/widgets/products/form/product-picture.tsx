/*
 * Shows the picture of the product in the form and lets it be replaced or cleared. The local
 * picker and the picture library each promise a path, and both go through `take`, which writes it
 * to the draft. Clearing asks first and then writes null. The component keeps no state of its own:
 * it draws again from the draft's entry.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { ImageService } from '../../../services/pictures/image-service';
import { shared } from '../../../utils/registry';
import { CloudIcon } from '../catalogue-icons';
import { TouchButton } from '../../kit/touch-button';
import { SmartImage } from '../../pictures/smart-image';
import { PictureIcon, TrashIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import type { ProductDraft } from './product-draft';
import { choosePicture } from './product-picture-library';
import styles from './product-picture.module.css';

export const ProductPicture = observer(function ProductPicture({ draft }: { draft: ProductDraft }) {
  const { image, name } = draft.entry;
  // Takes the promise instead of the path, so that both sources share one way of ending. Where no
  // path comes, as when the library is closed without a choice, the present picture stays.
  const take = async (picture: Promise<string | null | undefined>): Promise<void> => {
    const path = await picture;
    if (path) draft.set({ image: path });
  };
  const clear = async (): Promise<void> => {
    // Null is set directly, because `take` passes over whatever is empty.
    if (await confirm({ title: S('product_edit_form.confirm_clear_image'), content: S('product_edit_form.confirm_clear_image_msg'), danger: true })) draft.set({ image: null });
  };
  // A blank name goes to the local picker as null, but to the library as a translated default
  // term, since the library doesn't search for blank words.
  return (
    <div className={styles.picture}>
      <div className={styles.preview}>
        {image ? (
          <SmartImage image={image} width={148} height={148} />
        ) : (
          <>
            <PictureIcon size={40} />
            {S('product_edit_form.image_preview')}
          </>
        )}
      </div>
      <div className={styles.buttons}>
        <TouchButton size="small" icon={<PictureIcon size={20} />} onClick={() => void take(shared(ImageService).pickAndSaveLocalImage(name.trim() || null))}>
          {S('product_edit_form.local_upload')}
        </TouchButton>
        <TouchButton size="small" icon={<CloudIcon size={20} />} onClick={() => void take(choosePicture(name.trim() || S('product_edit_form.search_product')))}>
          {S('product_edit_form.cloud_library')}
        </TouchButton>
        {image && (
          <TouchButton size="small" icon={<TrashIcon size={20} />} onClick={() => void clear()}>
            {S('product_edit_form.clear_image')}
          </TouchButton>
        )}
      </div>
    </div>
  );
});
