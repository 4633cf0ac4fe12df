/*
 * Lets the shop say which of its products make up each package sold on the platform. The main
 * dialog lists packages still open and those set up, both read in one go; a row passes its values
 * to the edit dialog, which works on its own copy until it saves. The edit dialog closes with true
 * only after the service accepted the mapping, and that answer makes the list load again. Deleting
 * follows the same rule: the list is read again only after acceptance.
 */
import { useEffect, useState } from 'react';
import { observer } from 'mobx-react-lite';
import { currentId } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { integer, real, text } from '../../models/read-json';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { AuthService } from '../../services/session/auth-service';
import { isKnownToServer } from '../../services/sync/known-to-server';
import { type JsonObject, objectsOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { Badge } from '../kit/badge';
import { Field, TextField } from '../kit/fields';
import { Latest } from '../kit/latest';
import { FailureNotice, Notice } from '../kit/notice';
import { Segments } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { pickProducts } from '../products/pick-products';
import { BoxIcon, ErrorIcon, PlusIcon, TrashIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { goToField } from '../shell/keys/text-field';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './group-buying.module.css';

interface Packages {
  mapped: readonly JsonObject[];
  unmapped: readonly JsonObject[];
}

/**
 * One product row in the edit dialog. Name and retail price are for display only; saving sends the
 * id, quantity, price mode and position.
 */
interface PackageItem {
  product_id: number;
  product_name: string;
  retail_price: string;
  quantity: number;
  /** 1: at its retail price; 0: the package has paid. */
  price_mode: 0 | 1;
}

/**
 * What the edit dialog starts from. An empty object means a new mapping; a filled skuId means a
 * known package, whose id can then no longer be typed over.
 */
interface Edited {
  skuId?: string;
  skuTitle?: string;
  productId?: string;
  items?: readonly JsonObject[];
}

/** What the packages are made of that the platform sells for the shop. */
export const DouyinSkuMappingDialog = {
  show: (): Promise<void | undefined> => ask(MappingDialog, {}, { name: 'DouyinSkuMappingDialog', dismissible: false }),
};

/** The words search those that are set up. */
async function readPackages(keyword: string): Promise<Packages> {
  const service = shared(DouyinVerifyService);
  // Both lists are asked for at once and stand or fall together: if either read fails, the whole
  // answer fails. An empty keyword is left out of the request rather than sent as an empty string.
  const [mapped, unmapped] = await Promise.all([service.readList('getSkuMappings', keyword ? { keyword } : {}), service.readList('getUnmappedSkus')]);
  return { mapped, unmapped };
}

const MappingDialog = observer(function MappingDialog({ close }: DialogProps<void>) {
  const [packages] = useState(() => new Latest<Packages>(true));
  const [keyword, setKeyword] = useState('');
  // Uses the words in the field at the time of the call, so a reload after an edit or a deletion
  // keeps the current search, even if the search button was not pressed.
  const load = (): Promise<void> => packages.ask(() => readPackages(keyword.trim()));
  useEffect(() => {
    // Asks with '' directly instead of through `load`, so the effect depends on `packages` alone
    // and typing in the search field does not start a read.
    void packages.ask(() => readPackages(''));
    return () => packages.dispose();
  }, [packages]);
  const edit = async (edited: Edited): Promise<void> => {
    // Cancelling closes the edit dialog without a value, which skips the reload.
    if (await ask(MappingEditDialog, edited, { name: 'MappingEditDialog', dismissible: false })) await load();
  };
  const remove = async (mapping: JsonObject): Promise<void> => {
    // The question names the package by its title, or by its id when it has no title.
    const name = text(mapping.dy_sku_title) || text(mapping.dy_sku_id) || '';
    if (!(await confirm({ title: S('group_buying.delete_title'), content: S('group_buying.delete_question', { name }), yes: S('group_buying.delete_yes'), danger: true }))) return;
    const { verdict, message } = await shared(DouyinVerifyService).command('deleteSkuMapping', { dy_sku_id: text(mapping.dy_sku_id) });
    // Any verdict but 'accepted' is a failure: the service's message is shown if it has one, and
    // the list stays as it was.
    if (verdict !== 'accepted') return MessageBar.show(message || S('group_buying.delete_failed'), { kind: 'error' });
    MessageBar.show(S('group_buying.deleted'), { kind: 'success' });
    await load();
  };
  const { answer, error } = packages;
  // The error and the lists do not exclude each other: when a reload fails while an answer is
  // held, the notice stands above the rows. The wheel shows only when there is neither.
  return (
    <DialogFrame title={S('group_buying.mapping')} icon={<BoxIcon size={26} />} width={1000} height={700} onClose={() => close()} onConfirm={() => void load()}>
      <div className={styles.mappings}>
        <p>{S('group_buying.mapping_hint')}</p>
        <div className={styles.search}>
          <TextField label={S('common.search')} placeholder={S('group_buying.search_hint')} value={keyword} onChange={setKeyword} />
          <TouchButton onClick={load}>{S('common.search')}</TouchButton>
          <TouchButton kind="go" icon={<PlusIcon size={20} />} onClick={() => void edit({})}>
            {S('group_buying.add_mapping')}
          </TouchButton>
        </div>
        {error !== null && <FailureNotice error={error} retry={load} />}
        {!answer && !error && <Wheel size={40} />}
        {answer && answer.unmapped.length > 0 && (
          <>
            <b>{S('group_buying.open_title', { count: answer.unmapped.length })}</b>
            <small>{S('group_buying.open_hint')}</small>
          </>
        )}
        {answer?.unmapped.map((sku) => (
          <div key={String(sku.dy_sku_id)} className={styles.record}>
            <span className={styles.what}>
              <b>{text(sku.sku_title) || S('group_buying.unknown_package')}</b>
              <small>{S('group_buying.redeemed_times', { count: text(sku.verify_times) ?? 0, time: text(sku.last_verified_at) ?? '-' })}</small>
            </span>
            <TouchButton kind="primary" onClick={() => void edit({ skuId: text(sku.dy_sku_id) ?? '', skuTitle: text(sku.sku_title) ?? '', productId: text(sku.dy_product_id) ?? '' })}>
              {S('group_buying.configure')}
            </TouchButton>
          </div>
        ))}
        {answer && (
          <div className={styles.line}>
            <b>{S('group_buying.mapped')}</b>
            <small>{S('group_buying.package_count', { count: answer.mapped.length })}</small>
          </div>
        )}
        {answer?.mapped.length === 0 && (
          <Notice icon={<BoxIcon size={44} />} title={S('group_buying.mapping_none')}>
            {S('group_buying.mapping_none_hint')}
          </Notice>
        )}
        {answer?.mapped.map((mapping) => (
          <PackageRow key={String(mapping.dy_sku_id)} mapping={mapping} edit={edit} remove={remove} />
        ))}
      </div>
    </DialogFrame>
  );
});

interface PackageRowProps {
  mapping: JsonObject;
  edit: (edited: Edited) => Promise<void>;
  remove: (mapping: JsonObject) => Promise<void>;
}

/**
 * One package that is set up, with a badge for each product in it. The raw items go to the edit
 * dialog as they are, and readItem converts them there.
 */
function PackageRow({ mapping, edit, remove }: PackageRowProps) {
  const items = objectsOf(mapping.items);
  // Only an explicit true counts as existing, so an item without the field is marked as gone too.
  // One such item is enough to put the warning on the whole row.
  const isGone = ({ product_exists }: JsonObject): boolean => product_exists !== true;
  // `|| undefined` removes the attribute when nothing is gone; a plain false would be written out
  // as data-warns="false" and still match a selector for the attribute.
  return (
    <div className={styles.record} data-warns={items.some(isGone) || undefined}>
      <span className={styles.what}>
        <b>{text(mapping.dy_sku_title) || S('group_buying.unnamed_package')}</b>
        <small>{S('group_buying.package_no', { id: text(mapping.dy_sku_id) ?? '' })}</small>
        <span className={styles.line}>
          {items.map((item) => (
            <Badge key={String(item.local_product_id)} color={isGone(item) ? 'danger' : 'grey'}>
              {text(item.product_name)} × {real(item.quantity) ?? 0} · {S(integer(item.price_mode) ? 'group_buying.retail' : 'group_buying.free')}
            </Badge>
          ))}
        </span>
      </span>
      {items.some(isGone) && <Badge color="warning">{S('group_buying.goods_gone')}</Badge>}
      <TouchButton kind="soft" onClick={() => void edit({ skuId: text(mapping.dy_sku_id) ?? '', skuTitle: text(mapping.dy_sku_title) ?? '', productId: text(mapping.dy_product_id) ?? '', items })}>
        {S('common.edit')}
      </TouchButton>
      <TouchButton kind="softDanger" onClick={() => remove(mapping)}>
        {S('common.delete')}
      </TouchButton>
    </div>
  );
}

/**
 * Turns a stored item into an editable row. A missing quantity becomes 1, and a price mode other
 * than 1 becomes 0, so that a row always has one of the two modes.
 */
const readItem = (item: JsonObject): PackageItem => ({
  product_id: integer(item.local_product_id) ?? 0,
  product_name: text(item.product_name) ?? '',
  retail_price: text(item.retail_price) ?? '',
  quantity: real(item.quantity) ?? 1,
  price_mode: integer(item.price_mode) === 1 ? 1 : 0,
});

/**
 * Unlike the id and title, productId gets no default: undefined means it was not given, and saving
 * then leaves the field out.
 */
function MappingEditDialog({ skuId = '', skuTitle = '', productId, items: given, close }: Edited & DialogProps<true>) {
  const [id, setId] = useState(skuId);
  const [name, setName] = useState(skuTitle);
  // `given` is converted on the first render only; from then on the edits live here and the
  // caller's items stay untouched.
  const [items, setItems] = useState(() => given?.map(readItem) ?? []);
  const [isSaving, setSaving] = useState(false);
  const [fault, setFault] = useState('');
  // Finds the row by object identity and replaces it with a changed copy, so `changed` has to be
  // an object from the current `items`.
  const change = (changed: PackageItem, changes: Partial<PackageItem>): void => setItems(items.map((item) => (item === changed ? { ...item, ...changes } : item)));
  const add = async (): Promise<void> => {
    // Products already in the package are kept out of the picker, since product_id is the key of a
    // row and must not occur twice.
    const picked = await pickProducts({ title: S('group_buying.add_product'), without: new Set(items.map(({ product_id }) => product_id)) });
    if (!picked?.length) return;
    setFault('');
    // New rows start with a quantity of 1 and as paid for by the package. The price is fixed to
    // two decimals for display: 12.5 shows as "12.50".
    setItems([...items, ...picked.map((product): PackageItem => ({ product_id: product.id!, product_name: product.name, retail_price: product.price.toFixed(2), quantity: 1, price_mode: 0 }))]);
  };
  // Checks what can be checked here first, then asks whether the products are known to the server,
  // and only then sends. Each refusal sets `fault` and leaves the dialog open with the entries
  // intact.
  const save = async (): Promise<void> => {
    if (isSaving) return;
    if (!id.trim()) {
      // The name must match the `name` of the text field below, or the focus has nowhere to go.
      goToField('packageId');
      return setFault(S('group_buying.package_id_needed'));
    }
    if (!items.length) return setFault(S('group_buying.goods_needed'));
    setSaving(true);
    if (!(await isKnownToServer(items.map(({ product_id: id }) => ({ table: 'products', id }))))) {
      // Lifted again before leaving, because Save, Cancel and the row buttons stay blocked while
      // it is set.
      setSaving(false);
      return setFault(S('group_buying.not_uploaded'));
    }
    // Ids are translated by currentId after the wait above, just before sending. The position in
    // the list becomes sort_order: three rows get 0, 1 and 2.
    const sent = items.map(({ product_id, quantity, price_mode }, sort_order) => ({ local_product_id: currentId('products', product_id), quantity, price_mode, sort_order }));
    // An empty productId is still sent; only undefined drops the key. With no user signed in,
    // 'POS' stands as the creator.
    const { verdict, message } = await shared(DouyinVerifyService).command('saveSkuMapping', { dy_sku_id: id.trim(), dy_sku_title: name.trim(), ...(productId !== undefined && { dy_product_id: productId }), items: sent, created_by: shared(AuthService).currentUser?.userName ?? 'POS' });
    setSaving(false);
    if (verdict === 'accepted') close(true);
    else setFault(message || S('group_buying.save_failed'));
  };
  // Does nothing during a save, so the dialog stays to receive the verdict.
  const leave = (): void => void (isSaving || close());
  const actions = (
    <>
      <TouchButton disabled={isSaving} onClick={leave}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="primary" busy={isSaving} onClick={save}>
        {S('common.save')}
      </TouchButton>
    </>
  );
  // The minus button stops where the result would fall below 0.5: 1.5 can go down to 0.5, but 1
  // cannot go to 0. A product is taken out with the delete button instead.
  return (
    <DialogFrame title={S(skuId ? 'group_buying.edit_title' : 'group_buying.new_title')} width={760} actions={actions} onClose={leave}>
      <div className={styles.mappings}>
        <TextField label={S('group_buying.package_id')} name="packageId" isRequired placeholder={S('group_buying.package_id_hint')} value={id} readOnly={skuId !== ''} onChange={setId} />
        <TextField label={S('group_buying.package_name')} placeholder={S('group_buying.package_name_hint')} value={name} onChange={setName} />
        <Field label={S('group_buying.package_goods')} isRequired>
          <TouchButton kind="soft" icon={<PlusIcon size={20} />} disabled={isSaving} onClick={() => void add()}>
            {S('group_buying.add_product')}
          </TouchButton>
        </Field>
        {!items.length && <small>{S('group_buying.package_empty')}</small>}
        {items.map((item) => (
          <div key={item.product_id} className={styles.record}>
            <span className={styles.what}>
              <b>{item.product_name}</b>
              <small>{S('group_buying.retail_price', { price: item.retail_price })}</small>
            </span>
            <TouchButton aria-label="−" disabled={isSaving || item.quantity - 1 < 0.5} onClick={() => change(item, { quantity: item.quantity - 1 })}>
              −
            </TouchButton>
            <b>{item.quantity}</b>
            <TouchButton aria-label="+" disabled={isSaving} onClick={() => change(item, { quantity: item.quantity + 1 })}>
              +
            </TouchButton>
            <Segments<0 | 1> label={item.product_name} choices={[{ value: 0, label: S('group_buying.free') }, { value: 1, label: S('group_buying.retail') }]} value={item.price_mode} onChange={(price_mode) => change(item, { price_mode })} />
            <TouchButton kind="softDanger" aria-label={S('common.delete')} icon={<TrashIcon size={20} />} disabled={isSaving} onClick={() => setItems(items.filter((other) => other !== item))} />
          </div>
        ))}
        <small>{S('group_buying.price_hint')}</small>
        {fault && (
          <p className={styles.failure} role="alert">
            <ErrorIcon size={20} /> {fault}
          </p>
        )}
      </div>
    </DialogFrame>
  );
}
