/**
 * Parts that need in turn whoever begins them. The start of the program hands them over, so that no import closes a
 * circle, and their code is fetched when it is first needed.
 */
export interface LaterParts {
  afterLogin: () => Promise<typeof import('../session/after-login')>;
  sync: () => Promise<typeof import('../sync/sync-manager')>;
  push: () => Promise<typeof import('../push/push-events')>;
  afterSale: () => Promise<typeof import('../checkout/after-sale-steps')>;
}

export const later = {} as LaterParts;
