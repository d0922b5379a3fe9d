import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import type { StorageUsage } from '#shared/records/files.ts';

/** How much the organization's files take. This server sets no limit but its own disk's. */
export function storageOf({ organizationId }: Member): StorageUsage {
  const files = get<{ usedBytes: number }>(
    sql`select total(size) as usedBytes from files where organizationId = ${organizationId}`,
  );
  return { limitBytes: null, usedBytes: files?.usedBytes ?? 0, percent: 0 };
}
