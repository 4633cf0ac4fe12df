/**
 * Tells how far the start has come, from 0 to 1. The splash screen itself stands in index.html, where it shows
 * before any code has arrived; the first page that is drawn takes its place.
 */
export function showProgress(message: string, value: number): void {
  const part = (name: string): HTMLElement | null => document.getElementById(`splash-${name}`);
  part('bar')?.setAttribute('value', String(value));
  part('percentage')?.replaceChildren(`${Math.floor(value * 100)}%`);
  part('message')?.replaceChildren(message);
}
