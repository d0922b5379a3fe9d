import type { Account } from './accounts.ts';
import { now } from './clock.ts';
import { get, sql } from './database.ts';
import { Refusal } from './refusal.ts';

/**
 * For what changes who gets in, or cannot be taken back: whoever left their computer open would regret it. Only for
 * requests whose page leads to the sign-in when it is refused (`ReauthNotice`).
 */
export function needFreshSignIn({ sessionId }: Pick<Account, 'sessionId'>): void {
  const isFresh = get(sql`select 1 from sessions where id = ${sessionId} and recentAuthUntil > ${now()}`);
  if (!isFresh) throw new Refusal(403, 'reauth_required', 'Confirm it is you first.');
}
