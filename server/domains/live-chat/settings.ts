/** How an organization has set its website's chat up: what differs from the defaults is stored as it was sent. */
import { randomInt, randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { namedMembers, thoseWho } from '#server/domains/people/public/members.ts';
import { liveChatAccess } from '#server/domains/qimo/public/access.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import type { LiveChatAssistant } from '#shared/records/live-chat-assistant.ts';
import type { LiveChatUpdate } from '#shared/rules/live-chat.ts';
import { LIVE_CHAT_LIMITS, STANDARD_BUBBLE, STANDARD_WORDS } from '#shared/vocabulary/live-chat.ts';
import { countryOfZone } from '#shared/vocabulary/zone-countries.ts';
import { countryCheck } from './countries.ts';
import { websiteOrigins } from './websites.ts';

/** What people set, whole. */
type Chosen = Omit<Required<LiveChatUpdate>, 'allowedCountries' | 'assistant' | 'questionsBasedOn'> & {
  questionsVersion: number;
  /**
   * Null means that nobody has chosen, and `countriesOf` then falls back to the country of the
   * organization's time zone.
   */
  allowedCountries: string[] | null;
  assistant: Omit<LiveChatAssistant, 'access'>;
};
/**
 * `changed` is JSON text holding only what was set, and `organization` is the joined name from
 * which the chat's default name is made.
 */
type Row = {
  organizationId: string;
  widgetId: string;
  changed: string;
  logoId: string | null;
  organization: string;
};

/** The chat of one organization, as the rest of this area reads it. */
export type Widget = Chosen & Pick<Row, 'organizationId' | 'widgetId' | 'logoId'>;

/**
 * The name is left out because it depends on the organization, so `asWidget` fills it in.
 */
const BY_DEFAULT: Omit<Chosen, 'name'> = {
  enabled: false,
  ...STANDARD_WORDS,
  origins: [],
  allowedCountries: null,
  askName: 'optional',
  askEmail: 'optional',
  questions: [],
  questionsVersion: 0,
  design: {
    bubble: STANDARD_BUBBLE,
    window: {
      accent: STANDARD_BUBBLE.color,
      theme: 'light',
      corners: 'round',
      size: 'standard',
      font: 'system',
      header: 'initials',
      showRepNames: true,
      quickStarts: [],
    },
  },
  assistant: { enabled: false, prices: false, afterHours: false, watchers: [] },
};

/**
 * Unfinished on purpose: each caller adds its own `where`.
 */
const rows = sql`select liveChatSettings.*, organizations.name as organization
    from liveChatSettings join organizations on organizations.id = organizationId`;

/**
 * Later spreads win: defaults first, then the organization's name, then what was stored. The merge
 * is shallow, so a stored `design` replaces the default one whole, while '{"enabled":true}'
 * changes that single field and leaves the rest as by default. Cutting the name can split a
 * character that takes two code units, and `toWellFormed` replaces the half that is left.
 */
function asWidget({ organization, changed, ...row }: Row): Widget {
  const { organizationId, widgetId, logoId } = row;
  return {
    organizationId,
    widgetId,
    logoId,
    ...BY_DEFAULT,
    name: organization.slice(0, LIVE_CHAT_LIMITS.name).toWellFormed(),
    ...(JSON.parse(changed) as Partial<Chosen>),
  };
}

/** By the id that stands in a website's source. */
export function widgetWith(widgetId: string): Widget | undefined {
  const row = get<Row>(sql`${rows} where widgetId = ${widgetId}`);
  return row && asWidget(row);
}

/** Of an organization, which gets its widget when it is first asked for. */
export function widgetOf(organizationId: string): Widget {
  // The first call finds no row, inserts one with a fresh id and then calls itself to read it back
  // through the same join. Reading can therefore write.
  const row = get<Row>(sql`${rows} where organizationId = ${organizationId}`);
  if (row) return asWidget(row);
  write(() => insert('liveChatSettings', { organizationId, widgetId: newWidgetId() }));
  return widgetOf(organizationId);
}

/**
 * `randomInt` excludes its upper bound, so the index runs from 0 to 35 and each of the 20 places
 * gets one of the 36 characters.
 */
function newWidgetId(): string {
  const characters = 'abcdefghijklmnopqrstuvwxyz0123456789';
  return Array.from({ length: 20 }, () => characters.charAt(randomInt(characters.length))).join('');
}

export function liveChatSettings({ organizationId }: Pick<Member, 'organizationId'>): LiveChatSettings {
  // Takes out what the settings page gets in another form or not at all: the ids go into paths and
  // the snippet, and `assistant` is sent with its access added.
  const { organizationId: _, widgetId, logoId, assistant, ...chosen } = widgetOf(organizationId);
  return {
    ...chosen,
    defaultCountry: homeOf(organizationId),
    countryCheck: countryCheck(),
    assistant: { access: liveChatAccess(organizationId), ...assistant },
    logoPath: logoPath({ widgetId, logoId }),
    pageUrl: `${settings.url}/lc/${widgetId}`,
    previewUrl: `${settings.url}/lc/preview`,
    snippet: `<script async src="${settings.url}/lc/embed" data-widget="${widgetId}"></script>`,
  };
}

/** By the time zone in which the organization works. */
const homeOf = (organizationId: string): string => countryOfZone(timezoneOf(organizationId)) ?? 'GB';

/** From where visitors may chat. */
export const countriesOf = ({ organizationId, allowedCountries }: Widget): readonly string[] =>
  allowedCountries ?? [homeOf(organizationId)];

export function changeLiveChat(
  { organizationId }: Member,
  { questionsBasedOn, ...change }: LiveChatUpdate,
): void {
  // All that may refuse the change is worked out before the write, so a refusal leaves the stored
  // settings as they were. `questionsBasedOn` is taken out of `change` because it only serves the
  // version check and is not to be stored.
  const before = widgetOf(organizationId);
  const questionsVersion = versionWith(change.questions, before, questionsBasedOn);
  const origins = change.origins && websiteOrigins(change.origins);
  // A partial change to the assistant is laid over its present values, since the stored object
  // replaces the default one whole. The watchers are then checked again, even if only another
  // field was sent.
  const assistant = change.assistant && { ...before.assistant, ...change.assistant };
  if (assistant) {
    // Whoever left while the page was open drops out, and so do guests, who see no tickets.
    const watchers = namedMembers(organizationId, assistant.watchers).map(({ membershipId }) => membershipId);
    assistant.watchers = thoseWho('ticket.view', watchers);
  }
  write(() => {
    // Starts from the stored JSON and not from `before`, which has the defaults mixed in.
    // Otherwise the first save would freeze them, and a chat without a name of its own would no
    // longer follow the organization's.
    const stored = get<{ changed: string }>(
      sql`select changed from liveChatSettings where organizationId = ${organizationId}`,
    );
    // The order matters: the worked-out origins and assistant come after `change` and so replace
    // the raw values sent. Fields that were not sent keep what was stored.
    const changed = {
      ...(JSON.parse(stored?.changed ?? '{}') as Partial<Chosen>),
      ...change,
      questionsVersion,
      ...(origins && { origins }),
      ...(assistant && { assistant }),
    };
    update('liveChatSettings', { changed: JSON.stringify(changed) }, sql`organizationId = ${organizationId}`);
    emit({ organizationId }, { type: 'settings' });
  });
}

/** The same questions again, as after an answer that got lost, are no new version. */
function versionWith(
  questions: Chosen['questions'] | undefined,
  before: Chosen,
  basedOn = before.questionsVersion,
): number {
  // With version 3 stored, new questions based on 3 become version 4. A second page that also
  // began from 3 is then refused with 409, unless its questions equal the stored ones, in which
  // case the version stays 4. Whoever sends no `basedOn` is taken to have begun from the current
  // version.
  const { questionsVersion } = before;
  if (!questions || JSON.stringify(questions) === JSON.stringify(before.questions)) return questionsVersion;
  if (basedOn === questionsVersion) return questionsVersion + 1;
  const text = 'Other questions were saved since you began. Yours are still here, but nothing is saved yet.';
  throw new Refusal(409, 'newer_saved', text);
}

type Logo = { logo: Uint8Array; bubbleLogo: Uint8Array };

/** Null takes it away. */
export function changeLogo({ organizationId }: Member, logo: Logo | null): void {
  // Called for its side effect: it creates the row if there is none yet, without which the update
  // below would change nothing.
  widgetOf(organizationId);
  // Both sizes and the id are set or cleared together. Each upload gets a new id, even for the
  // same picture, and that changes the address `logoPath` gives.
  const change = logo ? { ...logo, logoId: randomUUID() } : { logo: null, bubbleLogo: null, logoId: null };
  write(() => {
    update('liveChatSettings', change, sql`organizationId = ${organizationId}`);
    emit({ organizationId }, { type: 'settings' });
  });
}

/**
 * Where no logo is set the row still exists with nulls, so the condition on `logoId` turns that
 * case into undefined, as for an unknown widget.
 */
export const logoOf = (widgetId: string): Logo | undefined =>
  get<Logo>(
    sql`select logo, bubbleLogo from liveChatSettings where widgetId = ${widgetId} and logoId is not null`,
  );

/** Its address changes with it. `small`: for the bubble. */
export const logoPath = (
  { widgetId, logoId }: Pick<Widget, 'widgetId' | 'logoId'>,
  small = false,
): string | null => logoId && `/api/lc/w/${widgetId}/logo?${small ? 'small=1&' : ''}v=${logoId}`;
