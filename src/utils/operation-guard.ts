/**
 * Keeps an operation with money from running twice at once, when a cashier taps twice or a scanner fires
 * twice. Whoever was admitted releases the key in every outcome.
 */
export class OperationGuard {
  private readonly running = new Set<string>();

  static balanceDeductKey = (cardNumber: string): string => `balance_deduct_${cardNumber}`;
  static refundKey = (orderId: number): string => `refund_${orderId}`;
  static rechargeKey = (memberNumber: string): string => `recharge_${memberNumber}`;

  /** False when the operation is already running. */
  tryAcquire(key: string): boolean {
    if (this.running.has(key)) return false;
    this.running.add(key);
    return true;
  }

  release(key: string): void {
    this.running.delete(key);
  }

  tryAcquireDialog(): boolean {
    return this.tryAcquire('balance_payment_dialog');
  }

  releaseDialog(): void {
    this.release('balance_payment_dialog');
  }
}
