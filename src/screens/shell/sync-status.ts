/** How the exchange with the server gets on. */
export async function showSyncStatus(): Promise<void> {
  const { SyncStatusDialog } = await import('../../widgets/sync/sync-status-dialog');
  await SyncStatusDialog.show();
}
