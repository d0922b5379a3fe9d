import { ApiError } from '#web/foundation/api.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

/** Why something failed, as far as it was put into words for the person. The phone app does that too. */
export function failureText(error: unknown, otherwise: string): string {
  const isInWords = error instanceof ApiError || error instanceof UserError || nativeHost !== null;
  return (isInWords && error instanceof Error && error.message) || otherwise;
}

export const lockedPdf = () =>
  new UserError(translate('This PDF is locked or damaged, so it cannot be marked up.'));
