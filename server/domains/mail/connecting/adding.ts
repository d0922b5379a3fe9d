/**
 * A mailbox is added. Owners and Administrators set it up at once; those of Managers and Staff wait for an approval, and
 * until then nothing comes in and nobody but them sees that they are there.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, type Columns, get, insert, run, sql, update } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { notify } from '#server/core/notify.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { everyoneWho } from '#server/domains/people/public/members.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { MailboxRow } from '../mailbox-row.ts';
import { type MailboxRequest, requestOf } from '../public/requests.ts';
import { areSame, isSeenSo, letSee, possibleSeers, type Seers } from './access.ts';

type AddedMailbox = Pick<Mailbox, 'name' | 'address' | 'inbound' | 'connection'> & {
  signature?: string | null | undefined;
  consentId?: string;
  maxEmailBytes?: number | null | undefined;
};

export const managesMailboxes = ({ permissions }: Member): boolean => permissions.includes('varno.manage');

/** Before anything is asked of a mail server, and once more when it has answered. */
export function needMayAdd(member: Member): void {
  if (managesMailboxes(member)) return;
  const { staffMailboxes, mailboxesPerPerson: most } = settingsOf(member.organizationId);
  if (!staffMailboxes) throw forbidden('Owners and Administrators add and change mailboxes.');
  const own = get<{ count: number }>(
    sql`select count(*) as count from mailboxRequests join mailboxes on mailboxes.id = mailboxId
        where requestedById = ${member.membershipId} and removedAt is null`,
  );
  if ((own?.count ?? 0) < most) return;
  const allowed = most === 1 ? '1 mailbox' : `${most} mailboxes`;
  throw new Refusal(409, 'too_many', `You can add up to ${allowed}. Remove one of yours first.`);
}

/** How long an answer that got lost may take to be asked for again. */
const REPEATED_MS = 10 * 60_000;

export type InUse = Pick<MailboxRow, 'id' | 'organizationId' | 'address' | 'connection' | 'consentId'>;

export const mailboxAt = (organizationId: string, address: string): InUse | undefined =>
  get(
    sql`select id, organizationId, address, connection, consentId from mailboxes
        where organizationId = ${organizationId} and address = ${address} and removedAt is null`,
  );

/**
 * The mailbox that this very person has just added, when the answer to that did not reach them. If they want others to see
 * it by now, they hear that it is there: they would take it for seen as they chose last.
 */
export function addedJustNow(
  member: Member,
  address: string,
  wanted: Seers,
): { id: string; status: string } | undefined {
  const { organizationId, membershipId } = member;
  const known = get<{ id: string; status: string }>(
    sql`select id, status from mailboxes
        where organizationId = ${organizationId} and address = ${address} and removedAt is null
          and addedById = ${membershipId} and createdAt > ${fromNow(-REPEATED_MS)}`,
  );
  if (!known) return undefined;
  const seers = seersWith(member, wanted);
  const request = known.status === 'pending_approval' ? requestOf(known.id) : undefined;
  const isSame = request ? areSame(seers, seersWith(member, askedFor(request))) : isSeenSo(known.id, seers);
  if (isSame) return known;
  const text = 'You have added this address already. Look on its card who sees it.';
  throw new Refusal(409, 'taken', text, ['address']);
}

/** Whoever adds a mailbox is among those who see it. */
const seersWith = ({ organizationId, membershipId }: Member, { access, membershipIds }: Seers): Seers =>
  possibleSeers(organizationId, { access, membershipIds: [...membershipIds, membershipId] });

export const askedFor = ({ access, people }: Pick<MailboxRequest, 'access' | 'people'>): Seers => ({
  access,
  membershipIds: JSON.parse(people) as string[],
});

export function needFreeAddress({ organizationId }: Member, address: string): void {
  if (!mailboxAt(organizationId, address)) return;
  throw new Refusal(409, 'taken', 'That address is already a mailbox here.', ['address']);
}

/** Part of a write. `keepLogin` gets the id, for what lets us in. */
export function addMailbox(
  member: Member,
  { consentId, maxEmailBytes, signature = null, ...mailbox }: AddedMailbox,
  wanted: Seers,
  keepLogin: (mailboxId: string) => void,
): { id: string; status: string } {
  const { organizationId, membershipId } = member;
  needMayAdd(member);
  needFreeAddress(member, mailbox.address);
  const waits = !managesMailboxes(member);
  const id = randomUUID();
  const seers = seersWith(member, wanted);
  insert('mailboxes', {
    id,
    organizationId,
    ...mailbox,
    signature,
    consentId,
    maxEmailBytes,
    status: waits ? 'pending_approval' : 'working',
    access: 'chosen',
    forwardTo: mailbox.inbound === 'forwarding' ? forwardingAddress() : null,
    addedById: membershipId,
    createdAt: now(),
  });
  insert('mailboxPeople', { mailboxId: id, membershipId, organizationId });
  keepLogin(id);
  emit({ organizationId }, { type: 'settings' });
  if (!waits) return { id: beginMailbox(id, seers), status: 'working' };
  const people = seers.membershipIds.filter((one) => one !== membershipId);
  insert('mailboxRequests', {
    mailboxId: id,
    organizationId,
    requestedById: membershipId,
    requestedAt: now(),
    access: seers.access,
    people: JSON.stringify(people),
  });
  const deciders = everyoneWho('varno.manage', organizationId);
  notify({ organizationId, actorId: membershipId, mailboxId: id, to: { mailbox_request: deciders } });
  return { id, status: 'pending_approval' };
}

/** Whoever knows it can write tickets, so nobody must guess it. */
const forwardingAddress = () => `mail-${randomBytes(10).toString('hex')}@${settings.channelMail.domain}`;

/**
 * Part of a write: from now on its mail comes in. Answers its id, which may be another one: an address that was a mailbox
 * before goes on as that one, so that its tickets can be answered again.
 */
export function beginMailbox(id: string, { access, membershipIds }: Seers): string {
  // Whoever brought it sees it in any case.
  const brought = requestOf(id)?.requestedById;
  const seers = { access, membershipIds: [...membershipIds, ...(brought ? [brought] : [])] };
  const former = formerMailbox(id, seers);
  if (former) takePlaceOf(former, id);
  const begun = former ?? id;
  update('mailboxes', { status: 'working', lastError: null }, sql`id = ${begun}`);
  letSee(begun, seers);
  return begun;
}

/** Not where more people would see its tickets than before. */
function formerMailbox(id: string, { access, membershipIds }: Seers): string | undefined {
  const former = all<{ id: string; access: string; people: string }>(
    sql`select id, access, (select json_group_array(membershipId) from mailboxPeople where mailboxId = former.id) as people
        from mailboxes as former
        where (organizationId, address) = (select organizationId, address from mailboxes where id = ${id})
          and removedAt is not null and exists (select 1 from tickets where mailboxId = former.id)
        order by removedAt desc`,
  );
  return former.find(({ access: before, people }) => {
    const seen = JSON.parse(people) as string[];
    return before === 'team' || (access === 'chosen' && membershipIds.every((one) => seen.includes(one)));
  })?.id;
}

/** What lets us in, and how far its folders had been read when it was added. */
const SET_UP = [sql`mailPasswords`, sql`mailPlaces`, sql`mailboxRequests`];

/** What somebody may have set on it since it was added. What they did not set stays as it was. */
const SETTINGS = sql`signature, assignment, housekeeping, acknowledgement`;

function takePlaceOf(former: string, id: string): void {
  const { forwardTo, ...columns } =
    get<Columns<'mailboxes'>>(
      sql`select name, address, inbound, connection, consentId, imap, smtp, maxEmailBytes, forwardTo, addedById, createdAt
          from mailboxes where id = ${id}`,
    ) ?? {};
  const set = get<Columns<'mailboxes'>>(sql`select ${SETTINGS} from mailboxes where id = ${id}`) ?? {};
  const settings: typeof set = Object.fromEntries(Object.entries(set).filter(([, value]) => value !== null));
  update(
    'mailboxes',
    { removedAt: now(), consentId: null, imap: null, smtp: null, forwardTo: null },
    sql`id = ${id}`,
  );
  update(
    'mailboxes',
    { ...columns, ...settings, forwardTo, removedAt: null, fromSettings: false },
    sql`id = ${former}`,
  );
  for (const table of SET_UP) {
    run(sql`delete from ${table} where mailboxId = ${former}`);
    run(sql`update ${table} set mailboxId = ${former} where mailboxId = ${id}`);
  }
}
