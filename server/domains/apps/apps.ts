/** Apps as those see and change them who manage the organization. */
import type { Member } from '#server/core/accounts.ts';
import { put, withId } from '#server/core/attempts.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql, update, write } from '#server/core/database.ts';
import { newKey } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { dropOutgoing, latestOutgoing } from '#server/core/outgoing.ts';
import { needOutside } from '#server/core/outside.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { seal } from '#server/core/secrets.ts';
import { readableConversations } from '#server/domains/chat/public/access.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { AppCommand, AppDelivery, IntegrationApp, NewAppAnswer } from '#shared/records/apps.ts';
import { type AppChanges, appChangesRule, newAppRule } from '#shared/rules/apps.ts';
import { DELIVERIES_KEPT, type SentEvent } from './events.ts';

/**
 * `events` holds a JSON array as text, as the column does; `appsFor` parses it before anything
 * leaves the server.
 */
type AppRow = {
  id: string;
  name: string;
  description: string | null;
  createdAt: string;
  eventsUrl: string | null;
  events: string;
};

/**
 * Commands use this lookup too, so that an id counts only within the organization of the member
 * who asks, and a missing app is refused in the same words on both kinds of routes.
 */
export const appFor = recordOf<AppRow>(sql`apps`, ofOrganization, 'This app is not here any more.');

/** Part of a write: whoever has the apps or the list of commands on the page reads them again. */
export const tellOfApps = ({ organizationId }: { organizationId: string }): void =>
  emit({ organizationId }, { type: 'settings' });

/**
 * Shared by the routes with `:app` in their path: the permission is needed, and the handler gets
 * the app already looked up.
 */
const withApp = { can: 'varno.manage', sees: { app: appFor } } as const;

export const appRoutes = [
  route('GET', '/apps', { can: 'varno.manage' }, ({ member }) => ({ data: appsFor(member) })),
  route('POST', '/apps', { can: 'varno.manage', body: newAppRule }, ({ member, body }) =>
    write((): NewAppAnswer => {
      const { organizationId, membershipId: createdById } = member;
      const { id, name, description } = withId(member, body);
      // Nobody has read the one that a lost answer told.
      const signingSecret = newKey();
      // The table gets the key in sealed form, while the plain one goes out in the answer below.
      // An empty description is stored as null, so that readers have one way to see that there is
      // none.
      put(
        'apps',
        { id, name, description: description || null, sealedSecret: seal(signingSecret) },
        { organizationId, createdById, createdAt: now() },
      );
      tellOfApps(member);
      // `appsFor` does not select the secret, so the app's own record never carries it. It has to
      // be told beside the app here, or a new one made through `/apps/:app/secret`.
      return { app: wholeApp(member, id), signingSecret };
    }),
  ),
  route('PATCH', '/apps/:app', { ...withApp, body: appChangesRule }, ({ member, app, body }) =>
    write(() => {
      // `setChannels` can refuse after it has already deleted rows, so the change has to stay
      // inside this write.
      change(member, app.id, body);
      tellOfApps(member);
      return wholeApp(member, app.id);
    }),
  ),
  route('POST', '/apps/:app/secret', withApp, ({ app }) =>
    write(() => {
      const signingSecret = newKey();
      // `receiverFor` reads the sealed secret again for each sending, so what is signed from now
      // on uses the new key, also events that were queued before. Nothing that `appsFor` shows has
      // changed, which is why the settings page is not told.
      update('apps', { sealedSecret: seal(signingSecret) }, sql`id = ${app.id}`);
      return { signingSecret };
    }),
  ),
  route('DELETE', '/apps/:app', withApp, ({ member, app }) =>
    write(() => {
      // Deliveries are kept under the app's id, apart from its row, so they are dropped along with
      // it.
      dropOutgoing(app.id);
      run(sql`delete from apps where id = ${app.id}`);
      tellOfApps(member);
    }),
  ),
];

/**
 * Fields that were not sent are undefined and leave things as they are. Channels come first, since
 * `needToReadAll` looks at the channels as they are after this change: somebody may take a closed
 * channel from the app and give it another address in one request.
 */
function change(member: Member, appId: string, changes: AppChanges): void {
  const { events, eventChannels, description, eventsUrl, name } = changes;
  if (eventChannels) setChannels(member, appId, eventChannels);
  // Both undefined and null skip these checks: an address that stays or goes away sends nothing to
  // a new place.
  if (eventsUrl) {
    needOutside(eventsUrl, 'eventsUrl');
    needToReadAll(member, appId, eventsUrl);
  }
  // Three cases for the description: text is stored, '' becomes null to clear it, and undefined
  // stays undefined because the field was not sent.
  const columns = { name, description: description === '' ? null : description, eventsUrl };
  // Names that come twice are stored once: ['message.created', 'ticket.created',
  // 'message.created'] becomes a list of two. An empty list is still truthy and is stored as '[]',
  // so an app can stop hearing of events and keep its address.
  update('apps', { ...columns, events: events && JSON.stringify([...new Set(events)]) }, sql`id = ${appId}`);
  // Only null, an address taken away, drops what waits. Undefined must not, and with a new address
  // the waiting events go there, since the address is read when they are sent.
  if (eventsUrl === null) dropOutgoing(appId);
}

/** Whoever gives an app another address reads there what it hears, also of private channels that others chose. */
function needToReadAll(member: Member, appId: string, eventsUrl: string): void {
  // `is not` also compares with null, so a first address is checked like a changed one. Sending
  // the present address again finds no row and passes, whoever does it. One chosen channel that
  // this member cannot read is enough to refuse.
  const closed = get(
    sql`select 1 from apps join appChannels on appId = apps.id join conversations on conversations.id = conversationId
        where apps.id = ${appId} and eventsUrl is not ${eventsUrl} and not (${readableConversations(member)})`,
  );
  if (!closed) return;
  throw forbidden(
    'This app hears of a private channel that you are not in. Only someone who is can change where its events go.',
  );
}

/** Channels that somebody else has chosen stay, also those that this person does not read. */
function setChannels(member: Member, appId: string, channelIds: readonly string[]): void {
  // Channels missing from the list go, even those this member cannot read. An empty list takes
  // them all.
  run(sql`delete from appChannels where appId = ${appId} and conversationId not in ${anyOf(channelIds)}`);
  // Adding is stricter than keeping: a new row needs a conversation of the kind 'channel' that
  // this member can read. Rows that are there already are left alone by the conflict clause.
  run(
    sql`insert into appChannels select ${appId}, id, organizationId from conversations
        where id in ${anyOf(channelIds)} and kind = 'channel' and ${readableConversations(member)}
        on conflict do nothing`,
  );
  // Counted after both steps, so a channel counts whether it was just added or was there before.
  // With the list A, B, A, where B is closed to this member but chosen earlier, two rows match two
  // different ids and it passes. Add a closed C that nobody chose, and two rows against three ids
  // are refused.
  const chosen = all(
    sql`select 1 from appChannels where appId = ${appId} and conversationId in ${anyOf(channelIds)}`,
  );
  if (chosen.length < new Set(channelIds).size) throw notFound('One of these channels is not here any more.');
}

/**
 * Goes through `appsFor`, so that one app after a change looks the same as it does in the list.
 */
function wholeApp(member: Member, id: string): IntegrationApp {
  const app = appsFor(member, id)[0];
  if (!app) throw notFound();
  return app;
}

/**
 * Without an id the condition on it is true for every row, and the whole organization's apps come
 * back, oldest first. `rowid` settles the order of apps made at the same moment.
 */
export function appsFor(member: Member, id?: string): IntegrationApp[] {
  const rows = all<AppRow & { createdBy: string | null }>(
    sql`select id, name, description, ${memberName(sql`createdById`)} as createdBy, createdAt, eventsUrl, events
        from apps where ${ofOrganization(member)} and (${id ?? null} is null or id = ${id ?? null})
        order by createdAt, rowid`,
  );
  // Each app takes further queries for its channels, webhooks, commands and latest deliveries. A
  // delivery's status is decided in order: one that still waits is 'waiting' however often it was
  // tried, and only when it no longer waits does `arrived` tell 'sent' from 'failed'.
  return rows.map(({ events, ...app }) => ({
    ...app,
    events: JSON.parse(events) as IntegrationApp['events'],
    eventChannels: all<{ id: string }>(
      sql`select conversationId as id from appChannels where appId = ${app.id}`,
    ),
    webhooks: webhooksOf(member, app.id),
    commands: all<AppCommand>(
      sql`select id, name, description, usageHint, url from appCommands where appId = ${app.id} order by name`,
    ),
    deliveries: latestOutgoing<SentEvent>(app.id, DELIVERIES_KEPT).map(
      ({ id: delivery, data, at, waits, arrived, tries, lastStatus }): AppDelivery => ({
        id: delivery,
        event: data.event,
        createdAt: at,
        status: waits ? 'waiting' : arrived ? 'sent' : 'failed',
        attempts: tries,
        lastStatus,
      }),
    ),
  }));
}

/**
 * A webhook into a conversation that this member cannot read is still listed, but with a null
 * title, so its name does not leak to whoever manages apps.
 */
function webhooksOf(member: Member, appId: string): IntegrationApp['webhooks'] {
  const rows = all<{ id: string; createdAt: string; lastUsedAt: string | null; title: string | null }>(
    sql`select appWebhooks.id, appWebhooks.createdAt, lastUsedAt,
          iif(${readableConversations(member)}, conversations.name, null) as title
        from appWebhooks join conversations on conversations.id = conversationId
        where appId = ${appId} order by appWebhooks.createdAt, appWebhooks.rowid`,
  );
  return rows.map(({ title, ...webhook }) => ({ ...webhook, conversation: { title } }));
}
