import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import type { StorageUsage } from '#shared/records/files.ts';

/** How much the organization's files take, and may take where the settings tell. */
export function storageOf({ organizationId }: { organizationId: string }): StorageUsage {
  const files = get<{ usedBytes: number }>(
    sql`select total(size) as usedBytes from files where organizationId = ${organizationId}`,
  );
  const usedBytes = files?.usedBytes ?? 0;
  const limitBytes = settings.storageGb > 0 ? settings.storageGb * 1024 ** 3 : null;
  const percent = limitBytes === null ? 0 : Math.floor((usedBytes / limitBytes) * 100);
  return { limitBytes, usedBytes, percent };
}

/** What customers send still comes in then; everything else waits for more storage. */
export function isStorageFull(organizationId: string): boolean {
  if (settings.storageGb <= 0) return false;
  const { limitBytes, usedBytes } = storageOf({ organizationId });
  return limitBytes !== null && usedBytes >= limitBytes;
}

/** Refuses what somebody uploads. */
export function needStorage({ organizationId }: { organizationId: string }): void {
  if (!isStorageFull(organizationId)) return;
  const message = 'The storage of your vavado is full, so this cannot be uploaded. An Owner can add storage.';
  throw new Refusal(507, 'storage_full', message);
}
