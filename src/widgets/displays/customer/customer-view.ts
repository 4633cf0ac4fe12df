import { makeAutoObservable } from 'mobx';
import type { DisplayMessage, DisplayTexts, ShownLine, ShownMedia, ShownPayment } from '../../../services/displays/display-messages';

type Message<Type extends DisplayMessage['type']> = Extract<DisplayMessage, { type: Type }>;

export interface ShownFace extends Omit<Message<'face_preview'>, 'type'> {
  /** Null while the camera is still looking. */
  result: Omit<Message<'face_result'>, 'type'> | null;
}

/** What the customer's window shows. The till's messages make it; the window adds only the turn of its pictures. */
export class CustomerView {
  /** Null until the till has spoken. */
  texts: DisplayTexts | null = null;
  direction: 'ltr' | 'rtl' = 'ltr';
  settings = { carouselInterval: 5, templateIndex: 0 };
  media: readonly ShownMedia[] = [];
  /** Counts on: what shows is the one whose turn it is. */
  turn = 0;
  memberCode = '';
  lines: readonly ShownLine[] = [];
  lastAdded: ShownLine | null = null;
  total = 0;
  saved = 0;
  memberBar = '';
  payment: ShownPayment | null = null;
  face: ShownFace | null = null;
  weight: Pick<Message<'weight_update'>, 'weight' | 'isUnitJin'> = { weight: 0, isUnitJin: false };

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  /** One that is not known is another version's, and changes nothing. */
  take(message: DisplayMessage): void {
    switch (message.type) {
      case 'secondary_screen':
        this.texts = message;
        this.direction = message.direction;
        break;
      case 'settings_update':
        this.settings = message;
        break;
      case 'media_update':
        this.media = message.mediaList;
        this.turn = 0;
        break;
      case 'member_qrcode_update':
        this.memberCode = message.showMemberQrcode ? message.memberQrcodeUrl : '';
        break;
      case 'cart_update':
        this.showCart(message);
        break;
      case 'cart_clear':
        this.showCart({ cartItems: [], lastAddedItem: null, totalAmount: 0, discountAmount: 0 });
        break;
      case 'member_bar':
        this.memberBar = message.show ? message.text : '';
        break;
      case 'payment_status':
        this.payment = message;
        break;
      case 'payment_status_hide':
        this.payment = null;
        break;
      case 'weight_update':
        this.weight = message;
        break;
      case 'face_preview':
        // Each picture is shown until the next has come.
        this.face = { ...message, frameData: message.frameData ?? this.face?.frameData, result: null };
        break;
      case 'face_result':
        this.face = this.face && { ...this.face, result: message };
        break;
      case 'face_preview_hide':
        this.face = null;
        break;
      case 'exit':
        window.close();
    }
  }

  showNext(): void {
    this.turn += 1;
  }

  private showCart({ cartItems, lastAddedItem, totalAmount, discountAmount }: Omit<Message<'cart_update'>, 'type'>): void {
    this.lines = asBefore(cartItems, this.lines);
    this.lastAdded = lastAddedItem;
    this.total = totalAmount;
    this.saved = discountAmount;
  }
}

/** Lines that stay as they were stay the same objects, so that only the others are drawn anew. */
function asBefore(lines: readonly ShownLine[], before: readonly ShownLine[]): readonly ShownLine[] {
  const old = new Map(before.map((line) => [line.id, line]));
  return lines.map((line) => {
    const former = old.get(line.id);
    return former && JSON.stringify(former) === JSON.stringify(line) ? former : line;
  });
}
