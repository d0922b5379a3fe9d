/**
 * Pages that links lead to and whose features may still be on their way, with their names. A page that a feature
 * has registered takes its place.
 */
import { inEnglish } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/** Below `/app`, inside the frame. */
export const KNOWN_PAGES: Readonly<Record<string, () => string>> = {
  activity: () => translate('My work'),
  inbox: () => translate('Inbox'),
  'tickets/:id': () => translate('Inbox'),
  chat: () => translate('Team chat'),
  'chat/scheduled': () => translate('Team chat'),
  'chat/:id': () => translate('Team chat'),
  search: () => translate('Search'),
  share: () => translate('Share'),
  mailboxes: () => translate('Mailboxes'),
  sorting: () => translate('Sorting and sharing'),
  approvals: () => translate('Approvals'),
  'approval-types': () => translate('Approvals'),
  lumra: () => translate('Lumra'),
  'lumra/:id': () => translate('Lumra'),
  recess: () => translate('Recess'),
  'recess/breathe': () => translate('Recess'),
  'recess/trivia': () => translate('Recess'),
  'saved-replies': () => translate('Saved replies'),
  connections: () => translate('Connected apps'),
  'ketto-ai': () => inEnglish('Halvo Qimo'),
  'ketto-ai/settings': () => inEnglish('Halvo Qimo'),
  voice: () => translate('Voice'),
  'sibbo-memory': () => translate('Sibbo’s memory'),
  integrations: () => translate('Apps and API'),
  'connect/halvo-time': () => translate('Connected apps'),
  'live-chat': () => translate('Live chat'),
  team: () => translate('Team'),
  'support-access': () => translate('Halvo Support access'),
  help: () => translate('Help'),
  'help/a/:slug': () => translate('Help'),
  'help/tutorials': () => translate('Tutorials'),
  support: () => translate('Support'),
  appearance: () => translate('Appearance'),
  language: () => translate('Language'),
  notifications: () => translate('Notifications'),
  organization: () => translate('Organization'),
};

/** Pages of their own, without the frame. */
export const KNOWN_STANDALONE_PATHS = [
  '/popup',
  '/app/tickets/:id/print/:messageId',
  '/invite',
  '/download',
  '/p/:key',
  '/j/:key',
  '/lumra-join',
  '/tv',
  '/join',
  '/present-window/:key',
  '/present-display',
] as const;
