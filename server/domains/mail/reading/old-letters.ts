/**
 * Some programs and forms on websites still write letters beyond ASCII as old computers did, and do not say so. Read as
 * everybody else's, "Grüße" would have holes for good.
 */
import { isUtf8 } from 'node:buffer';
import { type ParsedMail, type SimpleParserOptions, simpleParser } from 'mailparser';
import { decodeShifted, shiftedCharset, shiftedCharsetIn } from './shifted-letters.ts';

const OLD_LETTERS = 'windows-1252';
const ASCII_IN_HEAD = /^(content-type:.*(?:\r\n[ \t].*){0,9})charset="?(?:us-)?ascii"?/gim;

export async function parseMail(source: Buffer, options: SimpleParserOptions): Promise<ParsedMail> {
  const end = ['\r\n\r\n', '\n\n'].map((lines) => source.indexOf(lines)).find((place) => place > 0) ?? 0;
  const head = source.subarray(0, end);
  const readable = withReadableWords(head);
  const mail = await parseLetters(
    readable === head ? source : Buffer.concat([readable, source.subarray(head.length)]),
    options,
  );
  const charset = shiftedCharsetIn(source);
  if (charset) {
    if (mail.text) mail.text = decodeShifted(mail.text, charset);
    if (mail.html) mail.html = decodeShifted(mail.html, charset);
  }
  // By its first lines it is known when it comes again.
  if (readable !== head) mail.headerLines = (await simpleParser(head, options)).headerLines;
  return mail;
}

/** `=?iso-8859-1?Q?Gr=FC=DFe?=` */
const ENCODED_WORD = /=\?([\w-]+)(?:\*[\w-]*)?\?([QB])\?([^?\r\n]*)\?=/gi;

/** Encoded words that the library does not read: those with a raw letter in them, and those with letters that take two. */
function withReadableWords(head: Buffer): Buffer {
  const text = head.toString('latin1');
  const readable = text.replace(ENCODED_WORD, (word, charset: string, encoding: string, letters: string) => {
    const shifted = shiftedCharset(charset);
    if (!shifted && /^\p{ASCII}*$/u.test(letters)) return word;
    const raw = /^utf-?8$/i.test(charset) ? letters.replace(/[\x80-\xFF]+/g, asUtf8) : letters;
    const bytes = encoding.toUpperCase() === 'B' ? Buffer.from(letters, 'base64') : fromQuoted(raw);
    if (!shifted) return `=?${charset}?B?${bytes.toString('base64')}?=`;
    return `=?utf-8?B?${Buffer.from(decodeShifted(bytes.toString('latin1'), shifted)).toString('base64')}?=`;
  });
  return readable === text ? head : Buffer.from(readable, 'latin1');
}

/** Both texts have a letter for each byte. */
function asUtf8(letters: string): string {
  const bytes = Buffer.from(letters, 'latin1');
  return isUtf8(bytes) ? letters : Buffer.from(new TextDecoder(OLD_LETTERS).decode(bytes)).toString('latin1');
}

const fromQuoted = (letters: string): Buffer =>
  Buffer.from(
    letters
      .replaceAll('_', ' ')
      .replace(/=([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16))),
    'latin1',
  );

async function parseLetters(source: Buffer, options: SimpleParserOptions): Promise<ParsedMail> {
  const mail = await simpleParser(source, options);
  const holes = wordsOf(mail).split('\uFFFD').length - 1;
  if (holes === 0) return mail;
  const other = await simpleParser(withNamedLetters(source), { ...options, defaultTextCharset: OLD_LETTERS });
  // Everybody else's letters become two or more each when they are read so: of those, only a few were cut or broken.
  if (lettersIn(other) - lettersIn(mail) >= holes) return mail;
  // Its files stay as they came, and by its first lines it is known when it comes again.
  const { subject, from, replyTo, text, html } = other;
  return Object.assign(mail, { subject, from, replyTo, text, html });
}

const wordsOf = ({ subject, from, text, html }: ParsedMail): string =>
  [subject, from?.text, text, html || ''].join('\n');

/** Beyond ASCII. */
const lettersIn = (mail: ParsedMail): number => wordsOf(mail).replace(/\p{ASCII}+/gu, '').length;

/** Some call them ASCII, which has none of these letters. Heads are read as UTF-8, whatever stands there. */
function withNamedLetters(source: Buffer): Buffer {
  const words = source.toString('latin1').replace(ASCII_IN_HEAD, '$1');
  const whole = Buffer.from(words, 'latin1');
  const end = whole.indexOf('\r\n\r\n');
  const head = whole.subarray(0, Math.max(end, 0));
  if (isUtf8(head)) return whole;
  return Buffer.concat([Buffer.from(new TextDecoder(OLD_LETTERS).decode(head)), whole.subarray(end)]);
}
