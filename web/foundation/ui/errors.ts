import { inEnglish } from '#shared/words.ts';
import { ApiError } from '../api.ts';
import { asEnglish } from '../words.ts';

/** An error whose message is written for the person. */
export class UserError extends Error {
  override name = 'UserError';
}

/** What to tell the person about a failure. */
export function errorText(error: unknown): string {
  if (error instanceof UserError || error instanceof ApiError) return error.message;
  return asEnglish(inEnglish('Something went wrong. Please try again.'));
}
