/*
 * Cleans and checks what a person types into an e-mail signature, and describes the request to the
 * engine that suggests one and its answer. Typed fields are trimmed, folded onto one line and only
 * then matched against their patterns, so blank optional fields have already become null. The
 * notice keeps its paragraphs instead.
 */
import { z } from 'zod';
import { EMAIL_TEXT_SIZES, SIGNATURE_LIMITS } from '../vocabulary/signatures.ts';
import { inEnglish } from '../words.ts';
import { answeredBy } from './engine.ts';
import { text, trimmedText } from './form.ts';

const onOneLine = (value: string) => value.replace(/\s+/g, ' ');

/**
 * Left out, null and blank all end as null, so the refinements built on this need to let null
 * pass.
 */
const optionalLine = (most: number) =>
  trimmedText(0, most)
    .transform((value) => onOneLine(value) || null)
    .nullable()
    .default(null);

/**
 * The least length is 0 so that a blank name gets as far as the refinement and its own message.
 */
const name = trimmedText(0, SIGNATURE_LIMITS.name)
  .transform(onOneLine)
  .refine((value) => value !== '', inEnglish('Enter your name.'));

/**
 * The letters x, e and t are there for "ext.", as in '+1 (604) 555-0100 ext. 2'. The second test
 * asks for a digit, since signs and these letters alone would pass the first.
 */
const phone = optionalLine(SIGNATURE_LIMITS.phone).refine(
  (value) => value === null || (/^[\d+().\-/\s#*,;xet]*$/i.test(value) && /\d/.test(value)),
  inEnglish('Use digits, spaces and + ( ) - only.'),
);

const email = optionalLine(SIGNATURE_LIMITS.email).refine(
  (value) => value === null || /^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(value),
  inEnglish('Enter an email address like ann@example.com.'),
);

/**
 * A label starts and ends with a letter or digit; hyphens may stand only between them.
 */
const hostLabel = '[a-z0-9]([a-z0-9-]*[a-z0-9])?';
/**
 * At least one label with a dot has to precede the last, so 'example.com' passes without a scheme
 * and 'example' does not. String.raw keeps the backslashes for the pattern.
 */
const websitePattern = new RegExp(
  String.raw`^(https?://)?(${hostLabel}\.)+${hostLabel}(:\d{1,5})?(/[^\s<>"]*)?$`,
  'i',
);
const website = optionalLine(SIGNATURE_LIMITS.website).refine(
  (value) => value === null || websitePattern.test(value),
  inEnglish('Enter a website like www.example.com.'),
);

/**
 * Line ends become \n first, as \r\n pairs would hide a run of empty lines. Four of them,
 * 'One\r\n\r\n\r\n\r\nTwo', turn into four \n and then two.
 */
const disclaimer = trimmedText(0, SIGNATURE_LIMITS.disclaimer)
  .transform((value) => value.replace(/\r\n?/g, '\n').replace(/\n{3,}/g, '\n\n') || null)
  .nullable()
  .default(null);

/** The person's own signature. */
export const signatureRule = z.object({
  name,
  title: optionalLine(SIGNATURE_LIMITS.title),
  phone,
  mobile: phone,
  email,
  website,
  tagline: optionalLine(SIGNATURE_LIMITS.tagline),
  disclaimer,
  showLogo: z.boolean().default(false),
  madeWithHalvoQimo: z.boolean().default(false),
});
export type Signature = z.output<typeof signatureRule>;

/** Asks for a title, a tagline and, when wanted, a notice. */
export const suggestSignatureRule = z.object({
  name,
  title: optionalLine(SIGNATURE_LIMITS.title),
  website: optionalLine(SIGNATURE_LIMITS.website),
  disclaimer: z.boolean(),
});

/** What the engine behind the suggestion is given, and what it answers. */
export const signatureEngineRequest = z.object({
  version: z.literal(1),
  person: z.object({
    name: trimmedText(1, SIGNATURE_LIMITS.name),
    title: trimmedText(0, SIGNATURE_LIMITS.title).nullable(),
  }),
  business: z.object({
    name: trimmedText(1, 160),
    website: trimmedText(0, SIGNATURE_LIMITS.website).nullable(),
  }),
  disclaimer: z.boolean(),
});
export type SignatureEngineRequest = z.output<typeof signatureEngineRequest>;

/**
 * Loose: fields that are not listed here are kept instead of being dropped.
 */
export const signatureEngineAnswer = z.looseObject({
  version: z.literal(1),
  title: text(0, SIGNATURE_LIMITS.title).nullable(),
  tagline: text(0, SIGNATURE_LIMITS.tagline).nullable(),
  disclaimer: text(0, SIGNATURE_LIMITS.disclaimer).nullable(),
  ...answeredBy,
});
export type SignatureEngineAnswer = z.output<typeof signatureEngineAnswer>;

export const emailTextSizeRule = z.object({ size: z.enum(EMAIL_TEXT_SIZES) });
