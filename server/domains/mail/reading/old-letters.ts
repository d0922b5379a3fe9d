/**
 * Some programs and forms on websites still write letters beyond ASCII as old computers did, and do not say so. Read as
 * everybody else's, "Grüße" would have holes for good.
 */
import { isUtf8 } from 'node:buffer';
import { type ParsedMail, type SimpleParserOptions, simpleParser } from 'mailparser';

const OLD_LETTERS = 'windows-1252';
const ASCII_IN_HEAD = /^(content-type:.*(?:\r\n[ \t].*){0,9})charset="?(?:us-)?ascii"?/gim;

export async function parseMail(source: Buffer, options: SimpleParserOptions): Promise<ParsedMail> {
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
