/*
 * Lets a cashier correct a product that has been recognised on the scale, either by changing its
 * list price or by having the recogniser forget it. The entry function shows a dialog, waits for
 * the choice and then runs the one action that belongs to it. The dialog changes nothing itself:
 * it hands back a word through `close`, and the work starts only after that. Both actions end in a
 * message that tells success or failure.
 */
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import type { SaleService } from '../../services/cart/sale-service';
import { soldUnit } from '../../services/cart/sold-unit';
import { listPriceOf } from '../../services/cart/till-rules';
import { chosenRecogniser } from '../../services/recognition/chosen-recogniser';
import { recognitionKey } from '../../services/recognition/recogniser';
import { Money } from '../../utils/money';
import { changeListPrice } from '../cart/change-list-price';
import { TouchButton } from '../kit/touch-button';
import { EditIcon, TrashIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { MessageBar } from '../shell/messages/message-bar';

type Choice = 'price' | 'forget';

/** What a cashier needs to put right while the goods lie there. */
export async function openProductMenu(service: SaleService, product: Product): Promise<void> {
  // Price and unit are read once, before the dialog opens, so it goes on showing the values of
  // that moment. Cancelling closes without a value, so neither condition below holds and nothing
  // happens.
  const choice = await ask(ProductMenu, { name: product.name, price: listPriceOf(service.sale.till, product), unit: soldUnit(product) });
  if (choice === 'price') await changePrice(service, product);
  if (choice === 'forget') await forget(product);
}

function ProductMenu({ name, price, unit, close }: { name: string; price: number; unit: string } & DialogProps<Choice>) {
  return (
    <DialogFrame title={name} width={360}>
      <div style={{ display: 'grid', gap: 12 }}>
        <span>{S('recognition.price_now', { price: `${Money.format(price)}/${unit}` })}</span>
        <TouchButton kind="primary" icon={<EditIcon size={20} />} wide onClick={() => close('price')}>
          {S('recognition.change_price')}
        </TouchButton>
        <TouchButton kind="danger" icon={<TrashIcon size={20} />} wide onClick={() => close('forget')}>
          {S('recognition.forget_product')}
        </TouchButton>
        <TouchButton wide onClick={() => close()}>
          {S('common.cancel')}
        </TouchButton>
      </div>
    </DialogFrame>
  );
}

const changePrice = (service: SaleService, product: Product): Promise<void> =>
  changeListPrice(service, product, {
    isProposed: true,
    changed: (price) => MessageBar.show(S('recognition.price_changed', { name: product.name, price }), { kind: 'success' }),
    failed: () => MessageBar.show(S('recognition.price_not_changed'), { kind: 'error' }),
  });

/** For goods that are taken for others again and again. */
async function forget(product: Product): Promise<void> {
  // The recogniser is asked for only now, so the one chosen at this moment has to forget. It does
  // so by the key that `recognitionKey` derives from the product, not by the name shown.
  const isForgotten = await (await chosenRecogniser()).forget(recognitionKey(product));
  if (isForgotten) MessageBar.show(S('recognition.product_forgotten', { name: product.name }), { kind: 'success' });
  else MessageBar.show(S('recognition.not_forgotten'), { kind: 'error' });
}
