/**
 * Connects mailboxes at Google and Microsoft by their owner's consent. The provider sends everyone back to one address of
 * this server. From there browsers go on to the mailboxes page, and the desktop app is opened; on phones that address opens
 * the app itself.
 */
import { accountOfToken, type Member, memberOf } from '#server/core/accounts.ts';
import { get, sql, update, whenWritten, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { isFromPhone, PHONE_PAGE } from '#server/core/requests/phone-pages.ts';
import { openRoute, route, sessionToken } from '#server/core/routes.ts';
import {
  type ConsentProblem,
  consentsFor,
  isOffered,
  type ProviderAnswer,
} from '#server/domains/consents/public/asking.ts';
import { type GivenConsent, saveConsent } from '#server/domains/consents/public/tokens.ts';
import type { MailProviders } from '#shared/records/mailboxes.ts';
import { applyRule } from '#shared/rules/form.ts';
import { finishMailConnectRule, startMailConnectRule } from '#shared/rules/mailboxes.ts';
import { requestOf } from '../public/requests.ts';
import { readWhatIsNew } from '../reading/imap-connections.ts';
import { keepPlaces, type Places } from '../reading/places.ts';
import type { Seers } from './access.ts';
import { addMailbox, type InUse, mailboxAt, managesMailboxes, needMayAdd } from './adding.ts';
import { reasonOf } from './mail-server-error.ts';
import { managedMailbox } from './managed.ts';
import { MAIL_SCOPES, MOST_BYTES, providerServer } from './provider-mail.ts';
import { takesForwardedMail, tryImap } from './trying.ts';

/**
 * What is remembered from the press until the provider's answer comes back. `mailboxId` is set
 * when a chosen mailbox is to be renewed; without it, the account picked at the provider decides.
 * `isDesktop` and `isOnPhone` tell the return address who is to finish.
 */
type Connecting = Seers & {
  mailboxId?: string | undefined;
  name?: string | undefined;
  isDesktop: boolean;
  isOnPhone: boolean;
};

/**
 * `signed_out` arises when a browser finishes, `wrong_account` and `already_mailbox` in
 * `problemWith`, and `imap_off` in `placesAtServer`. `too_many` begins as a `Refusal`, which
 * `finishInBrowser` turns into a code.
 */
export type ConnectProblem =
  ConsentProblem | 'signed_out' | 'wrong_account' | 'already_mailbox' | 'too_many' | 'imap_off';

/**
 * `again` is true where a mailbox that was already there got a new consent.
 */
type Finished = { connected: string; again: boolean } | { connectError: ConnectProblem };

const RETURN_PATH = '/app/mail-connect';

/**
 * `ask` begins a visit, `find` looks at it and `take` uses it up. The return route may therefore
 * look first and still leave the answer for an app to finish.
 */
const consents = consentsFor<Connecting>({ returnPath: RETURN_PATH, scopes: MAIL_SCOPES });

export const consentRoutes = [
  route(
    'GET',
    '/mail-connect/providers',
    {},
    (): MailProviders => ({
      google: isOffered('google'),
      microsoft: isOffered('microsoft'),
      forwarding: takesForwardedMail(),
    }),
  ),
  route(
    'POST',
    '/mail-connect/start',
    { can: 'ticket.work', body: startMailConnectRule },
    ({ member, body, request }) => {
      const { provider, client, mailboxId, ...wanted } = body;
      if (!isOffered(provider)) {
        throw new Refusal(409, 'not_set_up', 'This connection is not set up on Halvo Varno yet.');
      }
      // A `mailboxId` means renewing that mailbox. Somebody who does not manage mailboxes gets a
      // 404 rather than a "not allowed", so the reply does not confirm that it exists.
      const known = mailboxId === undefined ? undefined : managedMailbox(mailboxId, member);
      if (known && !managesMailboxes(member))
        throw new Refusal(404, 'not_found', 'That is not here any more.');
      if (known && known.connection !== provider) {
        throw new Refusal(409, 'already_mailbox', 'That mailbox is set up another way. Remove it first.');
      }
      // The account is not known yet, so somebody at their limit may turn out to be renewing a
      // mailbox of their own.
      if (!known) needMayAddOrRenew(member);
      const about = {
        ...wanted,
        mailboxId,
        isDesktop: client === 'desktop',
        isOnPhone: isFromPhone(request),
      };
      // The known address goes along, but the person may still pick another account; `problemWith`
      // compares the two afterwards.
      return { url: consents.ask(member, request, provider, about, known?.address) };
    },
  ),
  route(
    'POST',
    '/mail-connect/finish',
    { can: 'everyone', body: finishMailConnectRule },
    ({ member, body }) => finish(member, body),
  ),
  openRoute('GET', RETURN_PATH, async (request) => {
    const query = new URL(request.url).searchParams;
    const visit = consents.find(query.get('state') ?? '');
    // The visit is not taken here: the app needs the whole query to finish with its own session.
    if (visit?.isDesktop) return goTo('/app/desktop-mail-connect', query);
    // The app takes the answer along itself, if the phone has opened it.
    if (visit?.isOnPhone || query.has('calendar')) return goTo(PHONE_PAGE, new URLSearchParams());
    // An open route brings no member, so the session has to be read here.
    const account = accountOfToken(sessionToken(request) ?? '');
    const member = account && memberOf(account);
    // A query that does not fit the rule goes on with an empty `state`, so that this too ends in a
    // redirect and not in an exception.
    const answer = applyRule(finishMailConnectRule, Object.fromEntries(query));
    const finished = await finishInBrowser(member, answer.ok ? answer.value : { state: '' });
    if ('connectError' in finished) {
      return goTo('/app/mailboxes', new URLSearchParams({ connect_error: finished.connectError }));
    }
    const { connected, again } = finished;
    // Spreading `false` adds nothing, so `again=1` is there only for a renewed mailbox.
    return goTo('/app/mailboxes', new URLSearchParams({ connected, ...(again && { again: '1' }) }));
  }),
];

/**
 * A 303 makes the browser go on with a GET. The address can carry the provider's answer, so it
 * must not be cached.
 */
const goTo = (path: string, query: URLSearchParams) =>
  new Response(null, { status: 303, headers: { location: `${path}?${query}`, 'cache-control': 'no-store' } });

/**
 * Does the checks that the open route leaves out, and turns failures into codes, since a browser
 * on its way back needs a page to land on. Other refusals than `too_many` are logged and shown as
 * `provider_error`.
 */
async function finishInBrowser(member: Member | undefined, answer: ProviderAnswer): Promise<Finished> {
  if (!member || member.guest || member.authenticatorMissing) return { connectError: 'signed_out' };
  try {
    return await finish(member, answer);
  } catch (error) {
    if (error instanceof Refusal && error.code === 'too_many') return { connectError: error.code };
    console.error(error);
    return { connectError: 'provider_error' };
  }
}

/** Whoever has as many mailboxes as they may can still connect one of them again. */
function needMayAddOrRenew(member: Member): void {
  // One mailbox that they asked for themselves, is not removed and has no password connection is
  // enough.
  const own = get(
    sql`select 1 from mailboxRequests join mailboxes on mailboxes.id = mailboxId
        where requestedById = ${member.membershipId} and removedAt is null and connection <> 'password'`,
  );
  if (!own) needMayAdd(member);
}

/**
 * Takes the answer, which uses up its `state`, then checks before the slow sign-in at the mail
 * server and once more before writing. `places` is either a problem's code or the places found,
 * told apart by being a string.
 */
async function finish(member: Member, answer: ProviderAnswer): Promise<Finished> {
  const taken = await consents.take(member, answer);
  if ('problem' in taken) return { connectError: taken.problem };
  const { about, consent } = taken;
  const { provider, account } = consent;
  // Somebody unticked what the connection is about.
  if (!MAIL_SCOPES[provider].every((scope) => consent.scopes.includes(scope)))
    return { connectError: 'denied' };
  const problem = problemWith(member, about, consent);
  const places = problem ?? (await placesAtServer(consent));
  if (typeof places === 'string') return { connectError: places };
  // Nothing is awaited in here, so no other request can come between the second check and the
  // change.
  return write(() => {
    // Whatever happened while the provider was asked.
    const late = problemWith(member, about, consent);
    if (late) return { connectError: late };
    const known = knownMailbox(member, about, account);
    const connected = known ? connectAgain(known, consent) : connectNew(member, about, consent, places);
    return { connected, again: known !== undefined };
  });
}

/**
 * Without a `mailboxId` the account's address is looked up, so adding an address that is already
 * connected renews it.
 */
const knownMailbox = ({ organizationId }: Member, { mailboxId }: Connecting, account: string) =>
  mailboxId === undefined ? mailboxAt(organizationId, account) : mailboxWith(organizationId, mailboxId);

const mailboxWith = (organizationId: string, id: string) =>
  get<InUse>(
    sql`select * from mailboxes where id = ${id} and organizationId = ${organizationId} and removedAt is null`,
  );

function problemWith(
  member: Member,
  about: Connecting,
  { provider, account }: GivenConsent,
): ConnectProblem | undefined {
  const known = knownMailbox(member, about, account);
  if (about.mailboxId !== undefined) {
    if (!known) return 'expired';
    return known.address === account ? undefined : 'wrong_account';
  }
  if (!known) return undefined;
  const isOwn = managesMailboxes(member) || requestOf(known.id)?.requestedById === member.membershipId;
  return known.connection === provider && isOwn ? undefined : 'already_mailbox';
}

/** The provider lets us in; its mail server may not. */
async function placesAtServer({
  provider,
  account,
  accessToken,
}: GivenConsent): Promise<Places | 'imap_off' | 'connection_failed'> {
  // Without a server to try, no places are known yet and the connection still goes on.
  const server = providerServer(provider, 'imap', account);
  try {
    // The `await` has to stay inside the `try`, or a failed sign-in would get past the `catch`.
    return server ? await tryImap({ ...server, accessToken }) : {};
  } catch (error) {
    // The provider has only just given this token, so a refused sign-in is taken to mean that IMAP
    // is switched off.
    return reasonOf(error) === 'auth_failed' ? 'imap_off' : 'connection_failed';
  }
}

function connectAgain({ id, organizationId, consentId }: InUse, consent: GivenConsent): string {
  const { provider } = consent;
  // The old `consentId` goes along to `saveConsent`. A provider without a size limit gets null,
  // which clears a limit stored before.
  const columns = {
    connection: provider,
    consentId: saveConsent(organizationId, consent, consentId),
    maxEmailBytes: MOST_BYTES[provider] ?? null,
  };
  update('mailboxes', columns, sql`id = ${id}`);
  // One that is paused or waits goes on doing so.
  update('mailboxes', { status: 'working', lastError: null }, sql`id = ${id} and status = 'failing'`);
  emit({ organizationId }, { type: 'settings' });
  whenWritten(readWhatIsNew);
  return id;
}

function connectNew(
  member: Member,
  { name, access, membershipIds }: Connecting,
  consent: GivenConsent,
  places: Places,
): string {
  const { provider, account: address } = consent;
  const mailbox = {
    name: name ?? (address.split('@')[0] ?? address).slice(0, 80),
    address,
    inbound: 'imap',
    connection: provider,
    consentId: saveConsent(member.organizationId, consent),
    maxEmailBytes: MOST_BYTES[provider],
  } as const;
  whenWritten(readWhatIsNew);
  // The places can be kept only once the mailbox has an id, hence the callback.
  return addMailbox(member, mailbox, { access, membershipIds }, (id) => keepPlaces(id, places)).id;
}
