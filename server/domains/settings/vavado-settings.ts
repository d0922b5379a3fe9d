/** The organization's settings: what differs from the defaults is stored as it was sent. */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { VavadoHours, VavadoSettings } from '#shared/records/settings.ts';
import type { VavadoSettingsChange } from '#shared/rules/vavado-settings.ts';
import type { ApprovalBuiltinKind } from '#shared/vocabulary/approvals.ts';
import type { InternalTicketsChoice, VavadoAssignment } from '#shared/vocabulary/vavado-settings.ts';
import { namedMembers, needMembers } from '../people/members.ts';

/**
 * Every setting with its value filled in. Null is a value here and not a gap: a stored null for
 * `hours` replaces the default, while a key that was never stored falls back to it.
 */
export type StoredSettings = {
  assignment: VavadoAssignment;
  teamMembershipIds: string[];
  numberInSubject: boolean;
  replyHoldSeconds: number;
  internalTickets: InternalTicketsChoice;
  ticketCreatorIds: string[];
  moneyViewerIds: string[];
  hours: VavadoHours | null;
  staffMailboxes: boolean;
  mailboxesPerPerson: number;
  approvalsBuiltinOff: ApprovalBuiltinKind[];
  recessGames: boolean;
  recessBreathe: boolean;
  recessDailyMinutes: number | null;
  lumra: boolean;
  welcomeText: string;
  announceTeamJoinsIn: string | null;
};

/**
 * Merged in at each reading and never written to the table by themselves, so a new default reaches
 * every organization that has not sent that setting. The type demands a default for each new
 * setting, and rows stored earlier then need no change.
 */
const BY_DEFAULT: StoredSettings = {
  assignment: 'none',
  teamMembershipIds: [],
  numberInSubject: true,
  replyHoldSeconds: 10,
  internalTickets: 'everyone',
  ticketCreatorIds: [],
  moneyViewerIds: [],
  hours: null,
  staffMailboxes: false,
  mailboxesPerPerson: 3,
  approvalsBuiltinOff: [],
  recessGames: true,
  recessBreathe: true,
  recessDailyMinutes: null,
  lumra: true,
  welcomeText: 'Welcome to the team, {name}!',
  announceTeamJoinsIn: null,
};

/** For every area that acts on a setting. */
export function settingsOf(organizationId: string): StoredSettings {
  // The order decides: stored values come last and win. With {"replyHoldSeconds":60} stored, the
  // hold is 60 and `mailboxesPerPerson` is still 3.
  return { ...BY_DEFAULT, ...changedSettings(organizationId) };
}

/** As pages read them: people and channels with their names. */
export function settingsFor({ organizationId, membershipId, permissions }: Member): VavadoSettings {
  // What isn't taken out by name here lands in `rest` and goes to the page unchanged. A new
  // setting that pages must not see has to be named here, as `moneyViewerIds` is.
  const {
    teamMembershipIds,
    ticketCreatorIds,
    moneyViewerIds: _forTheServerOnly,
    internalTickets,
    announceTeamJoinsIn,
    ...rest
  } = settingsOf(organizationId);
  // One of the three is enough, but `canCreate` below also asks for 'ticket.work'.
  const mayCreate =
    internalTickets === 'everyone' ||
    permissions.includes('varno.manage') ||
    ticketCreatorIds.includes(membershipId);
  // `replyHoldChosen` looks at the stored changes, since the merged settings can't tell a chosen
  // 10 from the default 10.
  return {
    ...rest,
    team: namedMembers(organizationId, teamMembershipIds),
    replyHoldChosen: changedSettings(organizationId).replyHoldSeconds !== undefined,
    internalTickets: {
      who: internalTickets,
      people: namedMembers(organizationId, ticketCreatorIds),
      canCreate: mayCreate && permissions.includes('ticket.work'),
    },
    timezone: timezoneOf(organizationId),
    announceTeamJoinsIn: channelNamed(organizationId, announceTeamJoinsIn),
  };
}

/** People and channels have to be there when a setting names them. */
export function changeSettings({ organizationId }: Member, change: VavadoSettingsChange): void {
  // A list that the change leaves out counts as empty here and stays as stored.
  for (const list of ['teamMembershipIds', 'ticketCreatorIds', 'moneyViewerIds'] as const) {
    needMembers(organizationId, change[list] ?? [], list);
  }
  const { announceTeamJoinsIn: channelId } = change;
  // Null passes without a lookup, so the channel can be cleared.
  if (channelId && !channelNamed(organizationId, channelId)) {
    throw new Refusal(422, 'invalid', 'That channel is not here any more.', ['announceTeamJoinsIn']);
  }
  write(() => {
    // Read inside the write, so that the change is laid over the row as it is now. Whole keys are
    // replaced: a list that is sent takes the place of the stored one and isn't joined with it.
    const changed = JSON.stringify({ ...changedSettings(organizationId), ...change });
    run(
      sql`insert into vavadoSettings values (${organizationId}, ${changed})
          on conflict do update set changed = excluded.changed`,
    );
    emit({ organizationId }, { type: 'settings' });
  });
}

function timezoneOf(organizationId: string): string {
  const row = get<{ timezone: string }>(sql`select timezone from organizations where id = ${organizationId}`);
  // An organization that isn't found gets UTC.
  return row?.timezone ?? 'UTC';
}

function changedSettings(organizationId: string): Partial<StoredSettings> {
  const row = get<{ changed: string }>(
    sql`select changed from vavadoSettings where organizationId = ${organizationId}`,
  );
  // No row means that nothing was ever changed. The cast checks nothing at run time, so whoever
  // renames a setting or alters its shape has to reckon with rows stored in the old one.
  return row ? (JSON.parse(row.changed) as Partial<StoredSettings>) : {};
}

function channelNamed(organizationId: string, id: string | null): VavadoSettings['announceTeamJoinsIn'] {
  // A null id needs no case of its own: `id = null` matches no row, and the answer is null, as it
  // is for a channel of another organization.
  const channel = get<{ id: string; name: string }>(
    sql`select id, name from conversations
        where organizationId = ${organizationId} and id = ${id} and kind = 'channel'`,
  );
  return channel ?? null;
}
