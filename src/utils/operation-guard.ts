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
    const isFree = !this.running.has(key);
    console.log(`[OperationGuard] ${isFree ? '获取操作锁' : '操作已在进行中，跳过'}: ${key}`);
    this.running.add(key);
    return isFree;
  }

  release(key: string): void {
    console.log(`[OperationGuard] 释放操作锁: ${key}`);
    this.running.delete(key);
  }

  tryAcquireDialog(): boolean {
    return this.tryAcquire('balance_payment_dialog');
  }

  releaseDialog(): void {
    this.release('balance_payment_dialog');
  }
}
