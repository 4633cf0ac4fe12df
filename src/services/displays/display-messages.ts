import type { PaymentMethod } from '../../models/payment-record';

/**
 * What the till tells the customer's window, each message as the text of a JSON object. The window knows nothing but
 * these: it has no line to the host. Amounts are in yuan, a weight is in the unit that comes with it.
 */
export type DisplayMessage =
  | ({ type: 'secondary_screen'; direction: 'ltr' | 'rtl' } & DisplayTexts)
  | { type: 'settings_update'; carouselInterval: number; templateIndex: number }
  | { type: 'media_update'; mediaList: readonly ShownMedia[] }
  | { type: 'member_qrcode_update'; showMemberQrcode: boolean; memberQrcodeUrl: string }
  | { type: 'cart_update'; cartItems: readonly ShownLine[]; lastAddedItem: ShownLine | null; totalAmount: number; discountAmount: number }
  | { type: 'cart_clear' }
  | { type: 'member_bar'; show: boolean; text: string }
  | ({ type: 'payment_status' } & ShownPayment)
  | { type: 'payment_status_hide' }
  | { type: 'weight_update'; weight: number; isUnitJin: boolean }
  /** What a camera sees of the customer: the Base64 text of a picture, absent where the last one still holds. */
  | { type: 'face_preview'; frameData?: string; faceDetected: boolean; mode: 'login' | 'register' }
  | { type: 'face_result'; success: boolean; memberName: string | null; message: string | null }
  | { type: 'face_preview_hide' }
  | { type: 'exit' };

/** A line of the sale, with as much of it as a customer is to see. */
export interface ShownLine {
  id: string;
  /** The price is what the chosen options cost along with it, without member or activity. */
  product: { name: string; price: number };
  quantity: number;
  price: number;
  subtotal: number;
  is_weighed: boolean;
  is_gift: boolean;
  is_member_price: boolean;
  discount: number;
  promotion_name: string | null;
}

export interface ShownMedia {
  url: string;
  type: 'image' | 'video' | null;
}

export interface ShownPayment {
  status: 'waiting' | 'success' | 'failed';
  payType: PaymentMethod;
  amount: number;
  /** Given back from the drawer. */
  change: number;
}

/** Where the words of the window stand among the till's texts. */
export const displayTexts = {
  textWelcome: 'secondary_screen.welcome',
  textCart: 'secondary_screen.cart',
  textCartEmpty: 'secondary_screen.cart_empty',
  textNewItem: 'secondary_screen.new_item',
  textDiscount: 'secondary_screen.discount',
  textTotal: 'secondary_screen.total',
  textScanMember: 'secondary_screen.scan_member',
  textScanMemberDesc: 'secondary_screen.scan_member_desc',
  textGift: 'secondary_screen.gift',
  textMemberPrice: 'secondary_screen.member_price',
  textVideoUnavailable: 'secondary_screen.video_unavailable',
  textWechatPay: 'secondary_screen.wechat_pay',
  textAlipay: 'secondary_screen.alipay',
  textUnionpay: 'secondary_screen.unionpay',
  textDcep: 'secondary_screen.dcep',
  textScanPay: 'secondary_screen.scan_pay',
  textPaymentSuccess: 'secondary_screen.payment_success',
  textPaymentFailed: 'secondary_screen.payment_failed',
  textWaitingPayment: 'secondary_screen.waiting_payment',
  textWaitingPaymentDesc: 'secondary_screen.waiting_payment_desc',
  textChange: 'secondary_screen.change',
  textReceived: 'secondary_screen.received',
  textPieces: 'secondary_screen.pieces',
  textWaitingScan: 'secondary_screen.waiting_scan',
  textTenths: 'secondary_screen.tenths',
  textJin: 'secondary_screen.jin',
  textFaceLogin: 'secondary_screen.face_login',
  textFaceRegister: 'secondary_screen.face_register',
  textFacePrompt: 'secondary_screen.face_prompt',
  textFaceSeen: 'secondary_screen.face_seen',
  textFaceUnseen: 'secondary_screen.face_unseen',
  textFaceKnown: 'secondary_screen.face_known',
  textFaceUnknown: 'secondary_screen.face_unknown',
  textFaceWelcome: 'secondary_screen.face_welcome',
} as const;

export type DisplayTexts = Record<keyof typeof displayTexts, string>;

/** A key that was pressed there, on its way to the till. */
export type ForwardedKey = Pick<KeyboardEvent, 'key' | 'code' | 'repeat' | 'shiftKey' | 'ctrlKey' | 'altKey' | 'metaKey'> & {
  /** When it went down, in milliseconds since 1970: by its pace a scanner is known, however long the way takes. */
  at: number;
};

/** The window asks for all of it with this word. */
export const readyWord = 'ready';
export const displayChannel = 'customer-display';
export const displayPage = '/customer-display.html';
/** Ends the address of a window that has a screen to itself. */
export const fillsScreen = '#fills-screen';
