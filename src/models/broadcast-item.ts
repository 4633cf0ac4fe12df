/** How an announcement came into the queue. */
export type BroadcastItemType = 'auto' | 'manual' | 'custom';

export const broadcastBadges: Readonly<Record<BroadcastItemType, string>> = { auto: '自动', manual: '手动', custom: '自定义' };

/** An announcement that waits to be spoken. It lives as long as the queue does. */
export interface BroadcastItem {
  id: string;
  type: BroadcastItemType;
  text: string;
  label: string;
  isPlayed: boolean;
}

export const createBroadcastItem = (type: BroadcastItemType, text: string, label: string): BroadcastItem => ({ id: crypto.randomUUID(), type, text, label, isPlayed: false });
