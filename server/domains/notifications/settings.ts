/** What each person wants to hear of, how and when. */
import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql } from '#server/core/database.ts';
import { isLanguage, type Language } from '#shared/languages.ts';
import type { NotificationSettings } from '#shared/records/notifications.ts';
import type { NotificationSettingsChange } from '#shared/rules/notifications.ts';
import { DEFAULT_TONE, type NewsKind } from '#shared/vocabulary/notifications.ts';
import { isQuiet } from './quiet-hours.ts';

/**
 * What holds for whoever has not chosen otherwise. Stored choices are laid over it at each
 * reading, so a changed default reaches everybody who never chose that setting.
 */
const AT_FIRST: Omit<NotificationSettings, 'newTicketMailboxes'> = {
  pausedUntil: null,
  pushOff: [],
  preview: 'full',
  whileActive: 'wait',
  popups: true,
  popupStyle: 'own',
  popupStaySec: 10,
  popupFullScreen: true,
  sound: true,
  tone: DEFAULT_TONE,
  toneTickets: null,
  toneChannels: null,
  toneDirect: null,
  quiet: false,
  quietFrom: 22 * 60,
  quietTo: 7 * 60,
  quietDays: 0b111_1111,
  timeZone: null,
  urgentThrough: null,
  email: true,
  emailDelayMin: 30,
};

/** Somebody whom news may reach. */
export type Reader = {
  membershipId: string;
  userId: string;
  organizationId: string;
  settings: NotificationSettings;
  /** Of their organization. */
  zone: string;
  language: Language;
};

/**
 * A row as the database gives it: `chosen` and `mailboxIds` are JSON, and null when the person has
 * no such row.
 */
type Row = Omit<Reader, 'settings' | 'language'> & {
  language: string | null;
  chosen: string | null;
  mailboxIds: string | null;
};

/** Those of them who are still in the organization. */
export function readersAmong(membershipIds: readonly string[]): Reader[] {
  // The left joins keep people who have never changed a setting. `chosen` belongs to the user and
  // so holds in each of their organizations, while the mailboxes belong to one membership.
  const rows = all<Row>(
    sql`select members.id as membershipId, members.userId, members.organizationId, timezone as zone,
          coalesce(language, deviceLanguage) as language, chosen, mailboxIds
        from members join organizations on organizations.id = members.organizationId
          join users on users.id = members.userId
          left join notificationSettings on notificationSettings.userId = members.userId
          left join newTicketMailboxes on newTicketMailboxes.membershipId = members.id
        where members.id in ${anyOf(membershipIds)}`,
  );
  // Later spreads win: defaults first, then what was chosen, then the mailboxes from their own
  // table. A language that the app does not know becomes English.
  return rows.map(({ chosen, mailboxIds, language, ...reader }) => ({
    ...reader,
    language: isLanguage(language) ? language : 'en',
    settings: {
      ...AT_FIRST,
      ...(chosen !== null && (JSON.parse(chosen) as Partial<NotificationSettings>)),
      newTicketMailboxes: mailboxIds === null ? null : (JSON.parse(mailboxIds) as string[]),
    },
  }));
}

/**
 * A membership that is not found gets the defaults.
 */
export function settingsOf({ membershipId }: Pick<Member, 'membershipId'>): NotificationSettings {
  const [reader] = readersAmong([membershipId]);
  return reader?.settings ?? { ...AT_FIRST, newTicketMailboxes: null };
}

/** Part of a write. What the person does not change stays, also when two changes come at once. */
export function changeSettings(
  { userId, membershipId, organizationId }: Member,
  { newTicketMailboxes, ...change }: NotificationSettingsChange,
): void {
  // Read and written back in the same write, so that a change made in between is not lost.
  const row = get<{ chosen: string }>(sql`select chosen from notificationSettings where userId = ${userId}`);
  // Only chosen keys are stored. With {"sound":false} there, a change of {"popups":false} leaves
  // both.
  const chosen = JSON.stringify({ ...(row && (JSON.parse(row.chosen) as object)), ...change });
  run(
    sql`insert into notificationSettings values (${userId}, ${chosen})
        on conflict do update set chosen = excluded.chosen`,
  );
  // Null means all mailboxes, which is kept as having no row. Left out, it changes nothing. An
  // empty list is stored, and then no mailbox's new tickets reach the person.
  if (newTicketMailboxes === null) {
    run(sql`delete from newTicketMailboxes where membershipId = ${membershipId}`);
  } else if (newTicketMailboxes) {
    run(
      sql`insert into newTicketMailboxes
          values (${membershipId}, ${organizationId}, ${JSON.stringify(newTicketMailboxes)})
          on conflict do update set mailboxIds = excluded.mailboxIds`,
    );
  }
}

export type Kind = NewsKind | 'channel_message';

/** Whether news may come to the person's screens now, by themselves. They wait in the app all the same. */
export function mayReach(
  { settings, zone }: Pick<Reader, 'settings' | 'zone'>,
  { kind, urgent = false, mailboxId }: { kind: Kind; urgent?: boolean; mailboxId?: string | null },
  at = nowInMs(),
): boolean {
  // The order matters: a kind that is switched off, or a new ticket of a mailbox that was not
  // chosen, stays away even when urgent. Only pause and quiet hours give way to urgency.
  const { pushOff, newTicketMailboxes, urgentThrough, pausedUntil } = settings;
  if (pushOff.some((off) => off === kind)) return false;
  const isElsewhere = newTicketMailboxes !== null && !newTicketMailboxes.includes(mailboxId ?? '');
  if (kind === 'new_ticket' && isElsewhere) return false;
  // Null, as at first, lets urgent news through; only an explicit false holds it to pause and
  // quiet hours.
  if (urgent && urgentThrough !== false) return true;
  const isPaused = pausedUntil !== null && Date.parse(pausedUntil) > at;
  // The person's own zone goes before that of their organization.
  return !isPaused && !isQuiet(settings, settings.timeZone ?? zone, at);
}
