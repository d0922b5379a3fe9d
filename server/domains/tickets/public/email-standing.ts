import { get, type Sql, sql } from '#server/core/database.ts';
import type { Delivery } from '#shared/records/messages.ts';
import type { ActionResult } from '#shared/records/sibbo.ts';

/**
 * What became of an e-mail that does not wait any more; undefined where there is none. `which`: a condition on the table
 * `ticketMessages`.
 */
export function emailStanding(which: Sql): ActionResult['email'] {
  const message = get<{ via: string; delivery: Delivery | null }>(
    sql`select via, delivery from ticketMessages where ${which}`,
  );
  if (!message) return undefined;
  // A mail server is just taking it.
  if (message.via === 'email' && message.delivery === null) return 'waiting';
  return message.delivery === 'failed' || message.delivery === 'bounced' ? 'failed' : 'sent';
}
