/** Requests of help fail in two ways: a member's go the app's own way, a visitor's do not. */
import { ApiError } from '#web/foundation/api.ts';
import { translate } from '#web/foundation/words.ts';
import { HelpError } from '#web/visitors/public/help-fetch.ts';

/** 0 when no answer came; nothing for what never went out. */
export function helpErrorStatus(error: unknown): number | undefined {
  if (error instanceof HelpError) return error.status;
  if (!(error instanceof ApiError)) return undefined;
  return error.code === 'network' ? 0 : error.status;
}

export function helpErrorText(
  error: unknown,
  fallback: string = translate('Something went wrong. Please try again.'),
): string {
  const isWritten = error instanceof HelpError || error instanceof ApiError;
  return (isWritten && error.message) || fallback;
}
