import type { Account } from './accounts.ts';
import { fromNow } from './clock.ts';
import { get, sql } from './database.ts';
import { Refusal } from './refusal.ts';

/**
 * For what changes who gets in, or cannot be taken back: whoever left their computer open would regret it. Only for
 * requests whose page leads to the sign-in when it is refused (`ReauthNotice`). `graceMs`: for what follows a request that was
 * let through a moment ago.
 */
export function needFreshSignIn({ sessionId }: Pick<Account, 'sessionId'>, graceMs = 0): void {
  const isFresh = get(
    sql`select 1 from sessions where id = ${sessionId} and recentAuthUntil > ${fromNow(-graceMs)}`,
  );
  if (!isFresh) throw new Refusal(403, 'reauth_required', 'Confirm it is you first.');
}
