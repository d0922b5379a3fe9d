/**
 * Pages that links lead to and whose features may still be on their way, with their names. A page that a feature
 * has registered takes its place.
 */
import { inEnglish } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';
import { memberSettings, personalSettings } from './settings-pages.ts';

/** Below `/app`, inside the frame. */
export const KNOWN_PAGES: Readonly<Record<string, () => string>> = {
  ...Object.fromEntries([...memberSettings, ...personalSettings].map(({ path, name }) => [path, name])),
  activity: () => translate('My work'),
  inbox: () => translate('Inbox'),
  'tickets/:id': () => translate('Inbox'),
  chat: () => translate('Team chat'),
  'chat/scheduled': () => translate('Team chat'),
  'chat/:id': () => translate('Team chat'),
  search: () => translate('Search'),
  share: () => translate('Share'),
  approvals: () => translate('Approvals'),
  lumra: () => translate('Lumra'),
  'lumra/:id': () => translate('Lumra'),
  recess: () => translate('Recess'),
  'recess/breathe': () => translate('Recess'),
  'recess/trivia': () => translate('Recess'),
  'ketto-ai/settings': () => inEnglish('Halvo Qimo'),
  'connect/halvo-time': () => translate('Connected apps'),
  help: () => translate('Help'),
  'help/a/:slug': () => translate('Help'),
  'help/tutorials': () => translate('Tutorials'),
  support: () => translate('Support'),
};

/** Pages of their own, without the frame. */
export const KNOWN_STANDALONE_PATHS = [
  '/popup',
  '/app/tickets/:id/print/:messageId',
  '/invite',
  '/p/:key',
  '/j/:key',
  '/lumra-join',
  '/tv',
  '/join',
  '/present-window/:key',
  '/present-display',
] as const;
