/** Connecting the CRM: somebody pastes its address and the key that it made for this. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromAreas, tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { hashOf } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { localSite } from '#server/core/local-sites.ts';
import { dropOutgoing, hurryOutgoing } from '#server/core/outgoing.ts';
import { needOutside } from '#server/core/outside.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { seal } from '#server/core/secrets.ts';
import { settings } from '#server/core/settings.ts';
import { isStandIn } from '#server/outside/halvo-crm/answering.ts';
import type { CrmLink } from '#shared/records/crm.ts';
import { crmLinkSchema } from '#shared/rules/crm.ts';
import { crmConnectionRule } from '#shared/rules/crm-exchange.ts';
import { type Asker, readAnswer, send } from './public/ask.ts';
import { type LinkRow, linkOf } from './public/link.ts';
import { refreshTopClients } from './top-clients.ts';

const can = 'varno.manage';

export const linkRoutes = [
  route('GET', '/crm-link', {}, ({ member }) => linkFor(member)),
  route('PUT', '/crm-link', { can, body: crmLinkSchema }, async ({ member, body }) => {
    // People copy the address of whatever page of it they look at.
    const asker = { url: new URL(body.crmUrl).origin, key: body.key };
    needOutside(asker.url, 'crmUrl');
    // The CRM is asked before the write begins, so no write stays open while the network is slow,
    // and a refused address or key leaves the earlier link as it was.
    const there = await greet(member, asker);
    return write(() => {
      keepLink(member, asker, there);
      return linkFor(member);
    });
  }),
  route('DELETE', '/crm-link', { can }, ({ member: { organizationId } }) =>
    write(() => endLink(organizationId)),
  ),
];

/**
 * Built from the kept row alone, without asking the CRM. The key is left out of what is told, even
 * in its sealed form.
 */
function linkFor({ organizationId }: Member): CrmLink {
  const link = linkOf(organizationId);
  // A row with `lastError` counts as failed: `noteWorking` sets it, for instance after a 401, and
  // clears it once the CRM answers properly again.
  return {
    status: !link ? 'not_connected' : link.lastError === null ? 'connected' : 'failed',
    organizationName: link?.organizationName ?? null,
    crmUrl: link ? addressOf(link) : null,
    lastError: link?.lastError ?? null,
    connectedAt: link?.connectedAt ?? null,
  };
}

/** The stand-in may answer under another port than last time. */
const addressOf = ({ url }: LinkRow) => (isStandIn(url) ? localSite('crm') : url);

type There = { id: string; name: string };

/** What is behind the address is not told, unless it is a CRM: it may be anything that this server reaches. */
async function greet({ organizationId }: Member, asker: Asker): Promise<There> {
  const { host } = new URL(asker.url);
  const wrong = (message: string, field: string) => new Refusal(422, 'invalid', message, [field]);
  const organization = get<{ id: string; name: string }>(
    sql`select id, name from organizations where id = ${organizationId}`,
  );
  const hello = { url: settings.url || 'http://localhost', organization };
  // Uses `send` and not `askCrm`, since there is no kept link yet. A timeout or a failed
  // connection becomes undefined here and ends as the refusal about the address.
  const answer = await send(asker, 'PUT', 'connection', { body: hello }).catch(() => undefined);
  // Has to come before `readAnswer`, which throws for every answer that is not ok: a wrong key
  // would otherwise be reported as a wrong address.
  if (answer?.status === 401) {
    throw wrong('Halvo CRM does not know this key. Make a new one there, and paste the whole key.', 'key');
  }
  // A status of 500, a web page in place of JSON and JSON that does not fit the rule all give
  // undefined, and so the same refusal.
  const connection = answer && (await readAnswer(answer, crmConnectionRule).catch(() => undefined));
  if (!connection) throw wrong(`No Halvo CRM answers at ${host}. Check the address.`, 'crmUrl');
  return connection.organization;
}

/** Part of a write. With a new key of the same organization there, what waits for the CRM still goes to it. */
export function keepLink(
  { organizationId }: Pick<Member, 'organizationId'>,
  { url, key }: Asker,
  there: There,
): void {
  // `linkWithKey` finds a link by this hash, so one key may belong to one organization only. The
  // same organization can paste its own key again.
  const keyHash = hashOf(key);
  if (get(sql`select 1 from crmLinks where keyHash = ${keyHash} and organizationId <> ${organizationId}`)) {
    const message = 'This key connects another vavado already. Make a new one in Halvo CRM.';
    throw new Refusal(422, 'taken', message, ['key']);
  }
  const kept = {
    url,
    sealedKey: seal(key),
    keyHash,
    organizationName: there.name,
    lastError: null,
    connectedAt: now(),
  };
  // Read before anything is changed, because the comparison below needs the old address and the
  // old organization there.
  const earlier = linkOf(organizationId);
  // Both must match. A new key for the same CRM organization at the same address keeps the row;
  // another organization at that address ends the old link, and a row with a new id follows.
  const isSame = earlier?.url === url && earlier.crmOrganizationId === there.id;
  if (earlier && !isSame) endLink(organizationId);
  if (earlier && isSame) {
    // The row keeps its id, under which the outgoing work waits. Clearing `lastError` makes a
    // failed link connected again.
    update('crmLinks', kept, sql`organizationId = ${organizationId}`);
    hurryOutgoing(earlier.id);
  } else insert('crmLinks', { organizationId, id: randomUUID(), crmOrganizationId: there.id, ...kept });
  refreshTopClients(organizationId);
  // Comes after the row is stored, so that whoever hears of it finds the new link.
  for (const [, hear] of fromAreas('crmConnected')) hear(organizationId);
  emit({ organizationId }, { type: 'settings' });
}

/** Part of a write. Tickets keep the names of their clients. */
export function endLink(organizationId: string): void {
  // Read before the delete, as its id is still needed for the outgoing work. Without a link
  // nothing happens, and no event is sent.
  const link = linkOf(organizationId);
  if (!link) return;
  run(sql`delete from crmLinks where organizationId = ${organizationId}`);
  // Lookups and top clients hold client ids of this one CRM, which would point to nobody, or to
  // somebody else, after connecting another.
  run(sql`delete from crmLookups where organizationId = ${organizationId}`);
  run(sql`delete from crmTopClients where organizationId = ${organizationId}`);
  dropOutgoing(link.id);
  tellOfEnd('crmLink', { organizationId });
  emit({ organizationId }, { type: 'settings' });
}
