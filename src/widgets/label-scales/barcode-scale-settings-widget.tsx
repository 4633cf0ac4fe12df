/*
 * Lays out a settings page of three parts: a form, the devices already set up, and the products
 * for scales. One switch chooses the form and another the list. They move independently, except
 * that editing a tag server opens its form and saving one brings up the tag list. The tag form and
 * the tag cards work on the same states object, which is created here.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { ElectronicPriceTagConfig } from '../../models/electronic-price-tag';
import { storedScales } from '../../services/label-scales/stored-scales';
import { Segments } from '../kit/tabs';
import { usePageShown } from '../shell/layers/page-shown';
import styles from './label-scales.module.css';
import { PriceTagCards } from './price-tag-cards';
import { PriceTagForm } from './price-tag-form';
import { PriceTagStates } from './price-tag-states';
import { ScaleCards } from './scale-cards';
import { ScaleForm } from './scale-form';
import { ScaleProductsColumn } from './scale-products-column';
import { ScaleStates } from './scale-states';

type Kind = 'scales' | 'tags';

/** What shows the shop's prices besides the till: label-printing scales, electronic shelf labels, and the goods that they are given. */
export const BarcodeScaleSettingsWidget = observer(function BarcodeScaleSettingsWidget() {
  // Built in an initializer, so once per mount: drawing again keeps the same object and what it
  // has gathered.
  const [scales] = useState(() => new ScaleStates());
  const [tags] = useState(() => new PriceTagStates());
  const [form, setForm] = useState<Kind>('scales');
  const [shown, show] = useState<Kind>('scales');
  // The load is not awaited here; PriceTagCards reads its outcome from the list of the states.
  usePageShown(() => {
    scales.checkAll();
    void tags.load();
  });
  // The form may be showing scales at this moment, so handing over the server is not enough: the
  // tab has to change as well.
  const editTag = (server: ElectronicPriceTagConfig): void => {
    tags.edit(server);
    setForm('tags');
  };
  // Names the second tab even while the scale form is open.
  const tagTitle = tags.isNew ? 'label_scales.add_tag' : 'label_scales.edit_tag';
  return (
    <div className={styles.panel}>
      <section className={styles.column}>
        <Segments
          choices={[
            { value: 'scales', label: S('settings.barcode_scale_add_title') },
            { value: 'tags', label: S(tagTitle) },
          ]}
          value={form}
          onChange={setForm}
        />
        {form === 'scales' ? <ScaleForm onSaved={scales.check} /> : <PriceTagForm states={tags} onSaved={() => show('tags')} />}
      </section>
      <section className={styles.column}>
        <div className={styles.bar}>
          <Segments
            choices={[
              { value: 'scales', label: S('settings.barcode_scale_configured_title') },
              { value: 'tags', label: S('label_scales.tags') },
            ]}
            value={shown}
            onChange={show}
          />
          {S('label_scales.count', { count: shown === 'scales' ? storedScales().length : tags.servers.length })}
        </div>
        <div className={styles.cards}>{shown === 'scales' ? <ScaleCards states={scales} /> : <PriceTagCards states={tags} isEditing={form === 'tags'} onEdit={editTag} />}</div>
      </section>
      <ScaleProductsColumn />
    </div>
  );
});
