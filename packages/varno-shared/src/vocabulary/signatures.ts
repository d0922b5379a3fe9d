/** What ends an e-mail: signatures, their names, and how they join the words above them. */

import { directionOf } from '../texts/direction.ts';
import { inEnglish, wordKey } from '../words.ts';

/** Longest texts, in characters. */
export const SIGNATURE_LIMITS = {
  name: 120,
  title: 120,
  phone: 40,
  email: 254,
  website: 200,
  tagline: 200,
  disclaimer: 1500,
} as const;

/** A logo is made to fit into this box, in pixels, and into this many bytes. */
export const SIGNATURE_LOGO_BOX = { width: 480, height: 240 } as const;
export const SIGNATURE_LOGO_MAX_BYTES = 102_400;

/** Goes out to customers as it stands, for people who want a notice and have written none. */
export const DEFAULT_DISCLAIMER = inEnglish(
  'This email and any files sent with it are confidential and meant only for the person or business it is addressed to. If you received it by mistake, please tell the sender and delete it. Do not copy, share or use it.',
);

/** Where a mailbox's shared signature has each sender's own name. */
export const SIGNATURE_NAME_FIELD = '{name}';

export const EMAIL_TEXT_SIZES = ['small', 'medium', 'large', 'larger'] as const;
export type EmailTextSize = (typeof EMAIL_TEXT_SIZES)[number];
export const DEFAULT_EMAIL_TEXT_SIZE: EmailTextSize = 'medium';
export const EMAIL_TEXT_SIZE_LABELS = {
  small: wordKey('Small'),
  medium: wordKey('Medium'),
  large: wordKey('Large'),
  larger: wordKey('Larger'),
} as const satisfies Record<EmailTextSize, string>;
export const EMAIL_TEXT_SIZE_PX = {
  small: 13,
  medium: 15,
  large: 17,
  larger: 20,
} as const satisfies Record<EmailTextSize, number>;

const htmlEntities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => htmlEntities[character] ?? character);
}

const lineBreak = /\r\n?|\n/;

export function linesToHtml(text: string): string {
  return text.split(lineBreak).map(escapeHtml).join('<br>');
}

/** Where a website, typed with or without its scheme, leads. */
export function websiteLink(website: string): string {
  return /^https?:\/\//i.test(website) ? website : `https://${website}`;
}

/** A website as people read it. */
export function shownWebsite(website: string): string {
  return website.replace(/^https?:\/\//i, '').replace(/\/$/, '');
}

/** Extensions are left out: most phones would dial them as part of the number. */
export function phoneLink(phone: string): string {
  const number = phone.replace(/(ext|x).*$/is, '');
  return `tel:${number.replace(/[^\d+]/g, '')}`;
}

export function replyParagraphs(reply: string): string {
  return reply
    .split(lineBreak)
    .join('\n')
    .trim()
    .split(/\n{2,}/)
    .filter((paragraph) => paragraph.trim())
    .map((paragraph) => `<p style="margin:0 0 1em 0">${linesToHtml(paragraph)}</p>`)
    .join('');
}

/** An e-mail's or a signature's two forms. */
export type MailBody = { text: string; html: string };

export function appendSignature(reply: string, signature: MailBody, replyHtml?: string): MailBody {
  const font = 'font-family:Arial,Helvetica,sans-serif;font-size:14px;line-height:1.5;color:#1f2328';
  const words = inItsDirection(reply, replyHtml ?? replyParagraphs(reply));
  const end = inItsDirection(signature.text, signature.html);
  return {
    text: `${reply}\n\n--\n${signature.text}`,
    html: `<div style="${font}">${words}<div style="margin-top:20px">${end}</div></div>`,
  };
}

/** Mail apps begin at the left unless they are told. */
const inItsDirection = (text: string, html: string) =>
  directionOf(text) === 'rtl' ? `<div dir="rtl">${html}</div>` : html;

/** Marks count as letters: in many scripts a vowel at a word's end is one, and makes it another word. */
function wholeWord(words: string): RegExp {
  const literal = words.replace(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`);
  return new RegExp(String.raw`(?<![\p{L}\p{M}\p{N}])${literal}(?![\p{L}\p{M}\p{N}])`, 'giu');
}

/**
 * Finds a member's name typed into a signature that everyone shares. The longest is tried first, so that
 * "Ann Lee" is found before "Ann"; names of one or two letters are too often part of something else.
 */
export function findNameInSignature(signature: string, names: readonly string[]): string | null {
  const candidates = names
    .map((name) => name.trim())
    .filter((name) => name.length >= 3)
    .toSorted((one, other) => other.length - one.length);
  return candidates.find((name) => wholeWord(name).test(signature)) ?? null;
}

export function putNameFieldInSignature(signature: string, name: string): string {
  const typed = name.trim();
  return typed ? signature.replace(wholeWord(typed), SIGNATURE_NAME_FIELD) : signature;
}
