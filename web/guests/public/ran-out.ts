import { relativeTime } from '#web/foundation/format.ts';
import { serverNow } from '#web/foundation/server-clock.ts';
import { translate } from '#web/foundation/words.ts';

/** What there is to say of an invitation whose link does not work any more; null while it does. */
export const ranOut = (expiresAt: string): string[] | null =>
  Date.parse(expiresAt) > serverNow() ? null : [translate('Invitation expired'), relativeTime(expiresAt)];
