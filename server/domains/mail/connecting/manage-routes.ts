/** What people change of a mailbox, and what they may: more for Owners and Administrators than for who brought it. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { notify } from '#server/core/notify.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import {
  approveMailboxRule,
  declineMailboxRule,
  type MailboxChanges,
  type MailServer,
  mailboxAccessRule,
  mailboxChangesRule,
} from '#shared/rules/mailboxes.ts';
import { changeHousekeeping } from '../housekeeping/settings.ts';
import { changeAcknowledgement } from '../public/automatic-reply.ts';
import { readAgain } from '../public/read-again.ts';
import { requestOf } from '../public/requests.ts';
import { takeKeptMails } from '../reading/forwarded-mail.ts';
import { readWhatIsNew } from '../reading/imap-connections.ts';
import { isSeenSo, letSee, type Seers } from './access.ts';
import { askedFor, beginMailbox, mailboxAt, managesMailboxes } from './adding.ts';
import { mailLogin, mailServer, type PasswordLogin, saveMailServer } from './mail-servers.ts';
import { managedMailbox, onceManagedMailbox } from './managed.ts';
import { removeMailbox } from './remove-mailbox.ts';
import type { MailWay } from './server-from.ts';
import { signInToSmtp } from './sign-in.ts';
import { orRefusal, tryImap } from './trying.ts';

/**
 * Follows what recordOf gives for managedMailbox, so a column added to the row type there is known
 * here too.
 */
type Managed = ReturnType<typeof managedMailbox>;
type OnceManaged = ReturnType<typeof onceManagedMailbox>;

/**
 * The key matches `:managed` in the paths, and the handlers get the record under the same name. A
 * removed mailbox is not found this way.
 */
const sees = { managed: managedMailbox };
/** For what ends it, or takes its place. */
const seesOnce = { managed: onceManagedMailbox };

/**
 * Handlers that sign in to a mail server do so before their write. Those that end or decide
 * something look the mailbox up with seesOnce, so that a repeated request still finds it and can
 * be answered quietly.
 */
export const manageRoutes = [
  route(
    'PATCH',
    '/mailboxes/:managed',
    { can: 'ticket.work', sees, body: mailboxChangesRule },
    async ({ member, managed, body }) => {
      // Comes before the servers are tried, so a change that is not allowed never reaches a mail
      // server.
      needMayChange(member, managed, body);
      const { name, signature, paused } = body;
      // Both are tried at once and outside the write. If one of them is refused, Promise.all
      // rejects and neither is saved.
      const servers = await Promise.all([
        changedServer(managed, 'imap', body.imap),
        changedServer(managed, 'smtp', body.smtp),
      ]);
      write(() => {
        // The servers may have taken a while.
        managedMailbox(managed.id, member);
        update('mailboxes', { name, signature }, sql`id = ${managed.id}`);
        for (const server of servers) {
          if (!server) continue;
          saveMailServer(managed.id, server.way, server.login);
          update('mailboxes', { maxEmailBytes: server.maxEmailBytes }, sql`id = ${managed.id}`);
        }
        // Taking the outgoing server away gives an entry as well, with a null login, so it counts
        // as a change here.
        if (servers.some(Boolean)) noteWorking(managed.id);
        if (paused !== undefined) pause(managed.id, paused);
        if (body.housekeeping) changeHousekeeping(managed.id, body.housekeeping);
        if (body.acknowledgement) changeAcknowledgement(managed.id, body.acknowledgement);
        emit(managed, { type: 'settings' });
        whenWritten(readWhatIsNew);
      });
    },
  ),
  route('DELETE', '/mailboxes/:managed', { can: 'ticket.work', sees: seesOnce }, ({ managed }) => {
    // A second request for the same mailbox ends here and keeps the first removedAt.
    if (managed.removedAt) return;
    // Removing it here would not last: setUpOwnMailbox clears removedAt again for as long as the
    // settings name the address.
    if (managed.fromSettings) {
      const text = 'The settings of this server name this mailbox. Take it out there to remove it.';
      throw new Refusal(409, 'from_settings', text);
    }
    write(() => removeMailbox(managed));
  }),
  route('POST', '/mailboxes/:managed/check', { can: 'varno.manage', sees }, async ({ managed }) => {
    // Taken before the mail is read, so that the count below covers just what came in since. With
    // 40 as the newest rowKey and 41 and 42 after reading, the answer is 2; a mailbox without
    // tickets starts from 0.
    const newest = newestTicket(managed.id);
    await readAgain(managed);
    const tickets = get<{ count: number }>(
      sql`select count(*) as count from tickets where mailboxId = ${managed.id} and rowKey > ${newest}`,
    );
    return { newTickets: tickets?.count ?? 0 };
  }),
  route(
    'PUT',
    '/mailboxes/:managed/access',
    { can: 'varno.manage', sees, body: mailboxAccessRule },
    ({ managed, body }) => {
      // While a mailbox is pending, who sees it is settled by approve, which hands the choice to
      // beginMailbox.
      if (managed.status === 'pending_approval')
        throw new Refusal(409, 'pending', 'Approve this mailbox first.');
      write(() => letSee(managed.id, body));
    },
  ),
  route(
    'POST',
    '/mailboxes/:managed/approve',
    { can: 'varno.manage', sees: seesOnce, body: approveMailboxRule },
    ({ member, managed, body }) => write(() => approve(member, managed, body)),
  ),
  route(
    'POST',
    '/mailboxes/:managed/decline',
    { can: 'varno.manage', sees: seesOnce, body: declineMailboxRule },
    ({ member, managed, body }) => write(() => decline(member, managed, body.reason)),
  ),
];

const decided = () => new Refusal(409, 'decided', 'A colleague has decided about this mailbox already.');

const newestTicket = (mailboxId: string): number =>
  get<{ newest: number }>(
    sql`select coalesce(max(rowKey), 0) as newest from tickets where mailboxId = ${mailboxId}`,
  )?.newest ?? 0;

/** Who brought a mailbox sets up what is about the mailbox itself. What is done to its mail, others decide. */
function needMayChange(member: Member, { status, fromSettings }: Managed, change: MailboxChanges): void {
  // The lookup also lets in whoever brought the mailbox, so these two parts of the body need a
  // check of their own.
  if (!managesMailboxes(member) && (change.acknowledgement || change.housekeeping)) throw forbidden();
  // There is one state, so going on would approve it.
  if (change.paused !== undefined && status === 'pending_approval') {
    throw new Refusal(409, 'pending', 'This mailbox waits for its approval.');
  }
  // Null counts as a change too, since it asks to take the server away; only a field that was not
  // sent passes.
  if (fromSettings && (change.imap !== undefined || change.smtp !== undefined)) {
    throw new Refusal(
      409,
      'from_settings',
      'The settings of this server name the mail servers of this mailbox.',
    );
  }
}

/** A server is saved once it lets us in. The saved password goes to no other one than that for which it was typed. */
async function changedServer(
  { id, connection, inbound }: Managed,
  way: MailWay,
  server: MailServer | null | undefined,
): Promise<{ way: MailWay; login: PasswordLogin | null; maxEmailBytes?: number | null } | undefined> {
  // Undefined means that nothing is to be saved for this way. It also comes back, without a
  // refusal, for a mailbox that signs in by consent, and for an incoming server where mail does
  // not arrive over IMAP.
  if (server === undefined || connection !== 'password' || (way === 'imap' && inbound !== 'imap'))
    return undefined;
  if (server === null) {
    if (way === 'imap')
      throw new Refusal(422, 'invalid', 'Without its incoming server no mail would come in.', [way]);
    // With a null login saveMailServer deletes the password and empties the column, so the mailbox
    // is left without an outgoing server.
    return { way, login: null };
  }
  // The default is worked out only when no password was sent, so a typed one is used without
  // opening the saved one. If savedPassword refuses, nothing has been sent to the server yet.
  const { password = await savedPassword(id, way, server.host), ...rest } = server;
  const login = { ...rest, password };
  // What the SMTP sign-in resolves to is kept as maxEmailBytes; IMAP has no such value.
  if (way === 'smtp') return { way, login, maxEmailBytes: await orRefusal(way, signInToSmtp(login)) };
  await orRefusal(way, tryImap(login));
  return { way, login };
}

/**
 * Gives the saved password back only for the host it is stored with, and otherwise asks for it to
 * be typed.
 */
async function savedPassword(mailboxId: string, way: MailWay, host: string): Promise<string> {
  // Letter case does not matter: IMAP.test.example is the same host as imap.test.example. Where no
  // server was saved yet, the left side is undefined and the hosts differ.
  const isSame = mailServer(mailboxId, way)?.host.toLowerCase() === host.toLowerCase();
  const login = isSame ? await mailLogin(mailboxId, way) : undefined;
  // A login may carry a token instead, so the check is needed for the type, though changedServer
  // has turned away mailboxes with consent by now.
  if (login && 'password' in login) return login.password;
  const text = isSame
    ? 'Type the password again: the saved one cannot be opened any more.'
    : 'Type the password for this server. The saved one is for another server.';
  throw new Refusal(422, 'password_needed', text, [`${way}.password`]);
}

/**
 * The condition on the status leaves a paused mailbox paused, and one that waits for approval
 * waiting, when their servers change.
 */
const noteWorking = (id: string) =>
  update('mailboxes', { status: 'working', lastError: null }, sql`id = ${id} and status = 'failing'`);

/** Part of a write. */
function pause(id: string, paused: boolean): void {
  // Pausing takes working or failing to paused, and going on takes paused to working. A pending
  // mailbox is in neither list, so it cannot be started from here.
  const [from, to] = paused ? [sql`('working', 'failing')`, 'paused'] : [sql`('paused')`, 'working'];
  const isChanged = update(
    'mailboxes',
    { status: to, lastError: null },
    sql`id = ${id} and status in ${from}`,
  );
  // Only a mailbox that was really paused goes on to the steps below, so sending `paused: false`
  // twice does not take the kept mails twice.
  if (!isChanged || paused) return;
  // Takes back the mark that pauseForLeaver set.
  update('mailboxRequests', { pausedForLeaver: false }, sql`mailboxId = ${id}`);
  // Waits until the new status is written. Nobody awaits the result, so a failure is logged and
  // the request still succeeds.
  whenWritten(() => void takeKeptMails(id).catch(console.error));
}

/** Part of a write. */
function decline(member: Member, managed: OnceManaged, reason: string): void {
  const request = requestOf(managed.id);
  // The answer to the first time was lost.
  if (request?.declined && request.reason === reason) return;
  // removeMailbox leaves the status as it was, so a declined mailbox still says pending_approval.
  // The second condition is what catches a later decline with another reason.
  if (managed.status !== 'pending_approval' || request?.declined) throw decided();
  // Still pending and not declined, yet removed: it was taken away before anybody decided.
  if (managed.removedAt) throw gone();
  run(sql`update mailboxRequests set declined = 1, reason = ${reason} where mailboxId = ${managed.id}`);
  // Leaves the row in mailboxRequests alone, which tellOfDecision reads next to find who asked.
  removeMailbox(managed);
  tellOfDecision(member, managed);
}

const gone = () => notFound('This mailbox is not here any more.');

/** Part of a write. Whoever approves a mailbox does not see its tickets for that. */
function approve(
  member: Member,
  managed: OnceManaged,
  { access, membershipIds }: Partial<Seers> & Pick<Seers, 'membershipIds'>,
): void {
  // It may go on as the mailbox that its address was before.
  const id = managed.removedAt ? mailboxAt(managed.organizationId, managed.address)?.id : managed.id;
  // It was removed, and no mailbox has its address now.
  if (id === undefined) throw gone();
  const request = requestOf(id);
  if (!request) throw new Refusal(409, 'no_request', 'This mailbox needs no approval.');
  const chosen = access && { access, membershipIds };
  // Has to come before the check for removal below: a repeated approval may name a mailbox that is
  // gone while the one now at its address was approved, and that is a success.
  if (request.approvedAt) {
    // The answer to the first time was lost. What a colleague decided meanwhile about who reads it stays.
    if (chosen && !isSeenSo(id, chosen)) throw decided();
    return;
  }
  if (managed.removedAt) throw gone();
  update('mailboxRequests', { approvedAt: now() }, sql`mailboxId = ${id}`);
  // Without an access in the body, what was asked for in the request applies. The id that comes
  // back may be another one, so the notice uses that.
  const begun = beginMailbox(id, chosen ?? askedFor(request));
  whenWritten(readWhatIsNew);
  tellOfDecision(member, { id: begun, organizationId: member.organizationId });
}

/**
 * Looks the request up by the id it is given, and tells nobody where no asker is recorded.
 */
function tellOfDecision(
  member: Member,
  { id, organizationId }: Pick<Managed, 'id' | 'organizationId'>,
): void {
  const asker = requestOf(id)?.requestedById;
  if (!asker) return;
  notify({ organizationId, actorId: member.membershipId, mailboxId: id, to: { mailbox_decided: [asker] } });
}
