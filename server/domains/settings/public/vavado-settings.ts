/** The organization's settings: what differs from the defaults is stored as it was sent. */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { countingDaysIn, startOfTodayIn, todayIn } from '#server/core/days.ts';
import type { HandOver } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { namedMembers, thoseWho } from '#server/domains/people/public/members.ts';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { VavadoSettingsChange } from '#shared/rules/vavado-settings.ts';
import { isTimeZone } from '#shared/vocabulary/organizations.ts';

/** People and channels are stored by their ids. */
type StoredSettings = Required<VavadoSettingsChange>;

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

/** The settings, for the areas that act on them. */
export function settingsOf(organizationId: string): StoredSettings {
  return { ...BY_DEFAULT, ...changedSettings(organizationId) };
}

/** As pages read them: people and channels with their names. */
export function settingsFor(member: Member): VavadoSettings {
  const { organizationId } = member;
  const {
    teamMembershipIds,
    ticketCreatorIds,
    moneyViewerIds: _forTheServerOnly,
    internalTickets,
    announceTeamJoinsIn,
    ...rest
  } = settingsOf(organizationId);
  return {
    ...rest,
    team: namedMembers(organizationId, thoseWho('ticket.work', teamMembershipIds)),
    replyHoldChosen: changedSettings(organizationId).replyHoldSeconds !== undefined,
    internalTickets: {
      who: internalTickets,
      people: namedMembers(organizationId, ticketCreatorIds),
      canCreate: mayCreateTickets(member),
    },
    timezone: timezoneOf(organizationId),
    announceTeamJoinsIn: channelNamed(organizationId, announceTeamJoinsIn),
  };
}

/** Whether the person may make tickets that no customer wrote. */
export function mayCreateTickets({ organizationId, membershipId, permissions }: Member): boolean {
  const { internalTickets, ticketCreatorIds } = settingsOf(organizationId);
  const isAllowed =
    internalTickets === 'everyone' ||
    permissions.includes('varno.manage') ||
    ticketCreatorIds.includes(membershipId);
  return isAllowed && permissions.includes('ticket.work');
}

export function changeSettings({ organizationId }: Member, change: VavadoSettingsChange): void {
  const { announceTeamJoinsIn: channelId } = change;
  const stored = changedSettings(organizationId);
  if (channelId && channelId !== stored.announceTeamJoinsIn && !isOpenChannel(organizationId, channelId)) {
    throw new Refusal(422, 'invalid', 'Choose a channel that the whole team can read.', [
      'announceTeamJoinsIn',
    ]);
  }
  const changed = { ...stored, ...change };
  for (const list of ['teamMembershipIds', 'ticketCreatorIds', 'moneyViewerIds'] as const) {
    // People who left while the page was open drop out.
    const people = change[list] && namedMembers(organizationId, change[list]);
    if (people) changed[list] = people.map(({ membershipId }) => membershipId);
  }
  // Nobody else would answer the tickets that they are given.
  changed.teamMembershipIds &&= thoseWho('ticket.work', changed.teamMembershipIds);
  const text = JSON.stringify(changed);
  write(() => {
    run(
      sql`insert into vavadoSettings values (${organizationId}, ${text})
          on conflict do update set changed = excluded.changed`,
    );
    emit({ organizationId }, { type: 'settings' });
  });
}

/** Part of the write in which somebody takes a leaver's seat: they get their share of the new tickets, and none of their rights. */
export function shareWith({ leaverId, successorId, by }: HandOver): void {
  const { teamMembershipIds: team } = settingsOf(by.organizationId);
  if (!team.includes(leaverId)) return;
  const takers = team.map((id) => (id === leaverId ? successorId : id));
  changeSettings(by, { teamMembershipIds: [...new Set(takers)] });
}

/** By whose clocks the organization works. */
export function timezoneOf(organizationId: string): string {
  const row = get<{ timezone: string }>(sql`select timezone from organizations where id = ${organizationId}`);
  return row?.timezone ?? 'UTC';
}

/** By whose clocks somebody lives: those of their device, or the organization's where that tells none that is known here. */
export const zoneFor = ({ organizationId }: Member, zone: string | null | undefined): string =>
  zone && isTimeZone(zone) ? zone : timezoneOf(organizationId);

/** The day that it is for the organization. */
export const todayOf = (organizationId: string): string => todayIn(timezoneOf(organizationId));

/** The moment in which that day began there. */
export const startOfToday = (organizationId: string): string => startOfTodayIn(timezoneOf(organizationId));

export const countingDays = (organizationId: string): ((time: string) => number) =>
  countingDaysIn(timezoneOf(organizationId));

function changedSettings(organizationId: string): Partial<StoredSettings> {
  const row = get<{ changed: string }>(
    sql`select changed from vavadoSettings where organizationId = ${organizationId}`,
  );
  return row ? (JSON.parse(row.changed) as Partial<StoredSettings>) : {};
}

function channelNamed(organizationId: string, id: string | null): VavadoSettings['announceTeamJoinsIn'] {
  const channel = get<{ id: string; name: string }>(
    sql`select id, name from conversations
        where organizationId = ${organizationId} and id = ${id} and kind = 'channel'`,
  );
  return channel ?? null;
}

function isOpenChannel(organizationId: string, id: string): boolean {
  const channel = get(
    sql`select id from conversations where id = ${id} and organizationId = ${organizationId}
        and kind = 'channel' and not private and not archived`,
  );
  return channel !== undefined;
}
