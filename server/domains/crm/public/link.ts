/** The organization's connection to its CRM, as far as this server knows it: nothing here waits for an answer of the CRM. */
import { steadyInMs } from '#server/core/clock.ts';
import { get, type Sql, sql, update, write } from '#server/core/database.ts';
import { hashOf } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { hurryOutgoing } from '#server/core/outgoing.ts';
import { Refusal } from '#server/core/refusal.ts';

export type LinkRow = {
  organizationId: string;
  id: string;
  url: string;
  sealedKey: string;
  crmOrganizationId: string;
  organizationName: string;
  connectedAt: string;
  lastError: string | null;
};

export const linkOf = (organizationId: string): LinkRow | undefined =>
  get(sql`select * from crmLinks where organizationId = ${organizationId}`);

/** For what only goes with a CRM. */
export function needLink(organizationId: string): LinkRow {
  const link = linkOf(organizationId);
  if (!link) throw new Refusal(404, 'not_connected', 'Halvo CRM is not connected.');
  return link;
}

/** The link whose key the CRM brings. */
export const linkWithKey = (key: string): LinkRow | undefined =>
  get(sql`select * from crmLinks where keyHash = ${hashOf(key)}`);

/** After an answer that did not come, nobody else waits for the next one. */
const REST_MS = 60_000;
/** By link, until when it rests. */
const silent = new Map<string, number>();

export const isSilent = ({ id }: LinkRow): boolean => (silent.get(id) ?? 0) > steadyInMs();

/** Whether the CRM has answered, or was waited for in vain. */
export function noteAnswer({ id }: LinkRow, came: boolean): void {
  if (!came) silent.set(id, steadyInMs() + REST_MS);
  else if (silent.delete(id)) write(() => hurryOutgoing(id));
}

/** `sentence`: why the link does not work any more; null when it does again. */
export function noteWorking({ id, organizationId }: LinkRow, sentence: string | null): void {
  const changed = sql`id = ${id} and lastError is not ${sentence}`;
  if (!get(sql`select 1 from crmLinks where ${changed}`)) return;
  write(() => {
    update('crmLinks', { lastError: sentence }, changed);
    emit({ organizationId }, { type: 'settings' });
  });
}

export const isCrmConnected = (organizationId: string): boolean => linkOf(organizationId)?.lastError === null;

/** `not_connected`, `connected`, or `unreachable` while it does not answer or its key does not work. */
export function crmStateOf(organizationId: string): string {
  const link = linkOf(organizationId);
  if (!link) return 'not_connected';
  if (link.lastError !== null) return 'unreachable';
  return isSilent(link) ? 'unreachable' : 'connected';
}

/** A condition on the table `tickets`. */
export const hasTopClient: Sql = sql`exists (select 1 from crmTopClients
    where crmTopClients.organizationId = tickets.organizationId and crmTopClients.clientId = tickets.clientId)`;
