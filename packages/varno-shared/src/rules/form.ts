/**
 * What all request rules are made of. A rule is a zod schema: the server applies it to every request, pages
 * only on demand. `z.object` drops the fields it does not list; headers are read with `z.looseObject`.
 * What pages need at once (lists, labels, limits, plain functions) stands in `vocabulary/`: rules bring the validator with them.
 */
import { z } from 'zod';
import { MOST_ATTEMPTS } from '../vocabulary/attempts.ts';
import { MAX_MESSAGE_FILES, MAX_MESSAGE_LINKS } from '../vocabulary/files.ts';

/** One thing that is wrong with a value: where (keys and indexes joined by dots, empty at the root) and what. */
export type Failure = { path: string; message: string };

export type Checked<Value> = { ok: true; value: Value } | { ok: false; failures: Failure[] };

export function applyRule<Value>(rule: z.ZodType<Value>, value: unknown): Checked<Value> {
  const result = rule.safeParse(value);
  if (result.success) return { ok: true, value: result.data };
  const failures = result.error.issues.map((issue) => ({
    path: issue.path.join('.'),
    message: issue.message,
  }));
  return { ok: false, failures };
}

/**
 * Bounds of a text's length in UTF-16 units, as pages count them (`maxLength`, `text.length`). The validator's
 * own `min` and `max` count code points instead, so texts never use them.
 */
export function lengthWithin(least: number, most: number): z.core.CheckFn<string> {
  return ({ value, issues }) => {
    const found = { origin: 'string', inclusive: true, input: value } as const;
    if (value.length < least) issues.push({ ...found, code: 'too_small', minimum: least });
    if (value.length > most) issues.push({ ...found, code: 'too_big', maximum: most });
  };
}

export const text = (least: number, most: number) => z.string().check(lengthWithin(least, most));

/** Text without the spaces at its ends; the bounds count what is left. */
export const trimmedText = (least: number, most: number) =>
  z.string().trim().check(lengthWithin(least, most));

/** Trimmed text that must hold something; `whenEmpty` tells the person what is missing. */
export const neededText = (most: number, whenEmpty: string) =>
  trimmedText(0, most).refine((value) => value !== '', whenEmpty);

/** Trimmed text of at most `most` units; empty text becomes null. May be null or absent. */
export const optionalText = (most: number) =>
  trimmedText(0, most)
    .transform((value) => value || null)
    .nullish();

/** A UUID in its 36-character form, of any version: some come from other systems. */
export const id = z.guid();

/** Lets the server recognise a post that is sent twice. */
export const clientKey = z.string().regex(/^[A-Za-z0-9_-]{8,64}$/);

export const looseClientKey = text(8, 64);

/** The fields of an `Attempt`. */
export const attempt = { clientKey, insteadOf: z.array(clientKey).max(MOST_ATTEMPTS).optional() };
/** For what other programs also ask, or earlier pages. */
export const optionalAttempt = { ...attempt, clientKey: clientKey.optional() };

/** ISO 8601 date and time, with `Z` or an offset. */
export const time = z.iso.datetime({ offset: true });

/** ISO 8601 date and time ending in `Z`. */
export const utcTime = z.iso.datetime();

export const day = z.string().regex(/^\d{4}-\d{2}-\d{2}$/);

const EMAIL_NAME = String.raw`[^\s@"(),:;<>[\\\]]{1,64}`;
/** One part of a domain, between its dots. */
const DOMAIN_PART = String.raw`(?!-)[^\s@"(),:;<>[\\\].]{1,63}(?<!-)`;
/** The validator's usual pattern refuses addresses that exist, such as a&b@firm.de or info@müller.de. */
const anyEmail = z.email({
  pattern: new RegExp(String.raw`^${EMAIL_NAME}@${DOMAIN_PART}(?:\.${DOMAIN_PART})+$`, 'u'),
});

/** Upper and lower case mean the same mailbox, so the address is kept in lower case. */
export const emailAddress = z.string().trim().toLowerCase().check(lengthWithin(1, 254)).pipe(anyEmail);

/** An address whose case is kept, for people who will read it. */
export const plainEmailAddress = trimmedText(1, 254).pipe(anyEmail);

/** An address of the web. Other schemes could run a program or read a file where the address becomes a link. */
export const webUrl = (most: number, otherwise?: string) =>
  trimmedText(0, most).pipe(z.url({ protocol: /^https?$/, error: otherwise }));

/** A whole number that arrives as text, in a query string or a header. */
export const countFromText = (bounds: { least: number; most: number; byDefault?: number }) => {
  const count = z.coerce.number().int().min(bounds.least).max(bounds.most);
  return z.preprocess((value) => (value === '' ? undefined : value) ?? bounds.byDefault, count);
};

export const fileIds = z.array(id).max(MAX_MESSAGE_FILES);
export const linkIds = z.array(id).max(MAX_MESSAGE_LINKS);
