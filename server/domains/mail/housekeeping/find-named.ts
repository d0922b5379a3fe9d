import type { ImapFlow } from 'imapflow';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { search } from '../reading/places.ts';

/**
 * The e-mails of the open folder with this Message-ID, one that arrived about then. Some mail servers refuse to search for
 * it, or find nothing though it is there: then those days' e-mails are gone through.
 */
export async function findNamed(client: ImapFlow, messageId: string, at: string | Date): Promise<number[]> {
  const found = await client.search({ header: { 'message-id': `<${messageId}>` } }, { uid: true });
  if (found && (found.length > 0 || (await findsItsLast(client)))) return found;
  // Servers look at the day alone, and at their own time zone's.
  const day = new Date(at).getTime();
  const near = await search(client, { since: new Date(day - DAY_MS), before: new Date(day + 2 * DAY_MS) });
  if (near.length === 0) return [];
  const mails = await client.fetchAll(near, NAME, { uid: true });
  return mails.filter(({ headers }) => nameIn(headers) === messageId).map(({ uid }) => uid);
}

const NAME = { uid: true, headers: ['message-id'] };

const nameIn = (headers: Buffer | undefined): string | undefined =>
  /<([^>]+)>/.exec(headers?.toString() ?? '')?.[1];

/** Whoever finds what is there for sure can be trusted that something else is not. */
async function findsItsLast(client: ImapFlow): Promise<boolean> {
  const last = await client.fetchOne('*', NAME);
  if (!last) return true;
  const name = nameIn(last.headers);
  const found =
    name !== undefined && (await client.search({ header: { 'message-id': `<${name}>` } }, { uid: true }));
  return found ? found.includes(last.uid) : false;
}
