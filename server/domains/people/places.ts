/** Links do not say whose they are. Whoever belongs to several organizations gets to the one in which a link leads somewhere. */
import { type Account, memberOf } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { all, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';

/**
 * The organization of the record at the path, if the person reaches it there: the one in which they work comes first. For all
 * others there is no such record.
 */
export function organizationBehind(path: string, account: Account): string | null {
  const [, name = '', id = ''] = /^\/app\/([a-z]+)\/([\da-f-]{36})(?:\/|$)/i.exec(path) ?? [];
  const finders = fromAreas('places').flatMap(([, places]) => places[name.toLowerCase()] ?? []);
  if (finders.length === 0) return null;
  const organizations = all<{ organizationId: string }>(
    sql`select organizationId from members where userId = ${account.userId}
        order by organizationId is not ${account.organizationId}`,
  );
  const found = organizations.find(({ organizationId }) => {
    const member = memberOf({ ...account, organizationId });
    return member && finders.some((find) => isFound(() => find(id.toLowerCase(), member)));
  });
  return found?.organizationId ?? null;
}

function isFound(find: () => unknown): boolean {
  try {
    return find() !== undefined;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}
