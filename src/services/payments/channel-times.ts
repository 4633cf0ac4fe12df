import type { ChannelKey } from './channel-configs';

/** Where a code is charged: at the touch till itself, in the checkout, or in the payment-code panel. */
export type ChargingPlace = 'till' | 'checkout' | 'panel';

/** Seconds before each question. */
export type Waits = readonly number[];

const every = (seconds: number, times: number): Waits => Array.from({ length: times }, () => seconds);
/** The first question follows the charge at once. */
const atOnce = (waits: Waits): Waits => [0, ...waits.slice(1)];

const patient = [2, 4, 6, 8, 10, 12, 14, 16, 18, 20];
const usual = every(2, 15);
const slower = every(3, 15);

const waits: Readonly<Record<ChargingPlace, Partial<Record<ChannelKey, Waits>>>> = {
  till: { jialian: patient },
  checkout: { jialian: patient, bichengfu: slower, shouqianba: slower },
  panel: { jialian: patient, suixingfu: atOnce(usual), leshua: atOnce(usual), haoda: atOnce(usual), aifu: atOnce(usual), shouqianba: atOnce(every(2, 30)) },
};

/** How long a customer who still has to confirm is waited for. */
export const paymentWaits = (channel: ChannelKey, place: ChargingPlace): Waits => waits[place][channel] ?? usual;

/** How a payment is asked about that nobody waits for any longer: for a minute, then for a day. */
export const laterWaits: Waits = [...every(10, 6), ...every(300, 288)];

/** How often a member's card is looked at for what was given up and may still turn up. */
export const unwantedEvery = 60;

/** How a refund is asked about that is still being carried out, before it is asked about like a payment that nobody waits for. */
export const refundWaits: Partial<Readonly<Record<ChannelKey, Waits>>> = { zhangyin: [3, 6, 10, 15, 20], bichengfu: every(2, 10) };
