/**
 * The pages under Settings: their addresses, names and icons, and who finds them there. Whatever else a feature has
 * to set stands in its own `routes.tsx`, as `settings` of the page, and follows these.
 */
import {
  Blocks,
  Bot,
  Building2,
  KeyRound,
  Languages,
  Mailbox,
  MessageCircleMore,
  MessageSquareQuote,
  Mic,
  Plug,
  Shuffle,
  Sparkles,
  UsersRound,
} from 'lucide-react';
import { inEnglish } from '#shared/words.ts';
import type { SettingsEntry } from '#web/foundation/feature.ts';
import { placeIcons } from '#web/foundation/place-icons.ts';
import { translate } from '#web/foundation/words.ts';
import { useSibboStatus, useVoiceAvailable } from './feature-hooks.ts';
import { pages } from './features.ts';

export type SettingsPage = SettingsEntry & { path: string };

const WhereVoice: SettingsEntry['Where'] = ({ children }) => (useVoiceAvailable() ? children : null);
const hasMemoryPage = pages.some(({ path }) => path === 'sibbo-memory');
const WhereAgent: SettingsEntry['Where'] = ({ children }) =>
  useSibboStatus().data?.agent && hasMemoryPage ? children : null;

const added = pages.flatMap(({ path, settings }) => (settings ? [{ path, ...settings }] : []));

/** Of the organization, in the order of the sidebar. */
export const memberSettings: readonly SettingsPage[] = [
  { path: 'organization', name: () => translate('Organization'), Icon: Building2 },
  { path: 'saved-replies', name: () => translate('Saved replies'), Icon: MessageSquareQuote },
  { path: 'mailboxes', name: () => translate('Mailboxes'), Icon: Mailbox },
  { path: 'live-chat', name: () => translate('Live chat'), Icon: MessageCircleMore, can: 'varno.manage' },
  { path: 'sorting', name: () => translate('Sorting and sharing'), Icon: Shuffle },
  {
    path: 'approval-types',
    name: () => translate('Approvals'),
    Icon: placeIcons.approvals,
    can: 'varno.manage',
  },
  { path: 'ketto-ai', name: () => inEnglish('Halvo Qimo'), Icon: Sparkles },
  { path: 'voice', name: () => translate('Voice'), Icon: Mic, Where: WhereVoice },
  {
    path: 'sibbo-memory',
    name: () => translate('Sibbo’s memory'),
    Icon: Bot,
    Where: WhereAgent,
  },
  { path: 'connections', name: () => translate('Connected apps'), Icon: Plug, can: 'varno.manage' },
  { path: 'integrations', name: () => translate('Apps and API'), Icon: Blocks },
  { path: 'team', name: () => translate('Team'), Icon: UsersRound },
  {
    path: 'support-access',
    name: () => translate('Halvo Support access'),
    Icon: KeyRound,
    can: 'varno.manage',
  },
  ...added.filter(({ personal }) => !personal),
];

/** Of the person, who may be a guest. */
export const personalSettings: readonly SettingsPage[] = [
  { path: 'notifications', name: () => translate('Notifications'), Icon: placeIcons.notifications },
  { path: 'appearance', name: () => translate('Appearance'), Icon: placeIcons.appearance },
  { path: 'language', name: () => translate('Language'), Icon: Languages },
  ...added.filter(({ personal }) => personal),
];
