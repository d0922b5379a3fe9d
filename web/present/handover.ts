import type { PresentationJoin } from '#shared/records/presentations.ts';
import { translate } from '#web/foundation/words.ts';

/** What a member brings along from a card in chat, as the state of the navigation to `/p/{key}`. */
export type Handover = {
  name: string;
  /** They are in already. */
  join?: PresentationJoin;
  /** The path of the conversation that they came from. */
  back?: string;
};

/** What the way back to a path of the app is called. */
export const backLabel = (path: string): string =>
  path.startsWith('/app/chat/') ? translate('Back to chat') : translate('Back to Halvo Varno');
