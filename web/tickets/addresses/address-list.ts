/** The addresses of one field: in lower case, no two alike. */
import { EMAIL_LIMITS, isNoReplyAddress } from '#shared/vocabulary/emails.ts';
import { translate } from '#web/foundation/words.ts';

const emailAddressPattern = /^[^\s@,]+@[^\s@,]+\.[^\s@,]+$/;
const LONGEST_ADDRESS = 254;

/** Mail programs copy them as `"Lee, Kim" <kim@mail.example>; ann@mail.example`. */
const NAMED_ADDRESS = /(^|[,;])[^<>@;]{0,200}<([^<>]*)>/g;

const piecesOf = (typed: string): string[] =>
  typed
    .replace(NAMED_ADDRESS, '$1$2')
    .split(/[,;]/)
    .flatMap((piece) => piece.trim().toLowerCase() || []);

const isAddress = (piece: string) => emailAddressPattern.test(piece) && piece.length <= LONGEST_ADDRESS;

/** Whether there is something, and nothing but whole addresses. */
export function areAddresses(typed: string): boolean {
  const pieces = piecesOf(typed);
  return pieces.length > 0 && pieces.every(isAddress);
}

export const isOverLimit = (list: readonly string[]): boolean => list.length > EMAIL_LIMITS.recipients;

export const overLimitText = (): string =>
  translate('Up to {max} addresses.', { max: EMAIL_LIMITS.recipients });

/** Adds all addresses of a text with commas or semicolons between them, or none and tells why. */
export function addAddresses(
  list: readonly string[],
  typed: string,
): { list: readonly string[]; error?: undefined } | { error: string } {
  const pieces = piecesOf(typed);
  if (!pieces.every(isAddress)) return { error: translate('That is not an email address.') };
  if (pieces.some(isNoReplyAddress)) {
    return { error: translate('That looks like a no-reply address: nobody reads it.') };
  }
  const longer = [...new Set([...list, ...pieces])];
  return isOverLimit(longer) && longer.length > list.length ? { error: overLimitText() } : { list: longer };
}
