/** The pages under Settings, in the order in which they are listed. */

import {
  Blocks,
  Bot,
  Building2,
  KeyRound,
  Languages,
  type LucideIcon,
  Mailbox,
  MessageCircleMore,
  MessageSquareQuote,
  Mic,
  Plug,
  Shuffle,
  Sparkles,
  UsersRound,
} from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import type { Permission } from '#shared/vocabulary/membership.ts';
import { inEnglish } from '#shared/words.ts';
import { useSibboStatus } from '#web/assistant/queries.ts';
import { useVoiceAvailable } from '#web/foundation/dictation/queries.ts';
import { placeIcons } from '#web/foundation/place-icons.ts';
import { translate } from '#web/foundation/words.ts';

type Listed = { children: ReactNode };

/**
 * An entry is plain data, so it cannot call a hook to decide whether it applies. `can` therefore
 * names a permission for the code that lists the pages to check, and `Where` is a component to
 * wrap around the link. An entry with neither carries no condition of its own.
 */
export type SettingsPage = {
  /** Below `/app`. */
  path: string;
  /**
   * A function and not a string, because the lists below are built once, when the module loads.
   * The words are looked up at each call instead of being fixed at import.
   */
  name: () => string;
  Icon: LucideIcon;
  /** Only for people who may do this. */
  can?: Permission;
  /** Shows the link, its child, while the page is there for this person. */
  Where?: ComponentType<Listed>;
};

/**
 * A component, so that the hook runs under React's rules while the list itself stays constant.
 * Returning null takes the wrapped link away together with the wrapper.
 */
const WhereVoice = ({ children }: Listed) => (useVoiceAvailable() ? children : null);
/**
 * Until the status has data, `data?.agent` is undefined and nothing is drawn, so the link can
 * appear late but does not show first and then vanish while loading.
 */
const WhereAgent = ({ children }: Listed) => (useSibboStatus().data?.agent ? children : null);

/** Of the organization. */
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
];

/** Of the person, who may be a guest. */
export const personalSettings: readonly SettingsPage[] = [
  { path: 'notifications', name: () => translate('Notifications'), Icon: placeIcons.notifications },
  { path: 'appearance', name: () => translate('Appearance'), Icon: placeIcons.appearance },
  { path: 'language', name: () => translate('Language'), Icon: Languages },
];
