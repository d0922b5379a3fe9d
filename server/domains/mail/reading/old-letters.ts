/**
 * Some programs and forms on websites still write letters beyond ASCII as old computers did, and do not say so. Read as
 * everybody else's, "Grüße" would have holes for good.
 */
import { isUtf8 } from 'node:buffer';
import { type ParsedMail, type SimpleParserOptions, simpleParser } from 'mailparser';

const OLD_LETTERS = 'windows-1252';

export async function parseMail(source: Buffer, options: SimpleParserOptions): Promise<ParsedMail> {
  const mail = await simpleParser(source, options);
  if (holesIn(mail) === 0) return mail;
  const other = await simpleParser(withNamedLetters(source), { ...options, defaultTextCharset: OLD_LETTERS });
  if (holesIn(other) >= holesIn(mail)) return mail;
  // Its files stay as they came, and by its first lines it is known when it comes again.
  const { subject, from, replyTo, text, html } = other;
  return Object.assign(mail, { subject, from, replyTo, text, html });
}

/** Also where a sender's own words have them: those look like "ï¿½" when read the other way. */
const holesIn = ({ subject, from, text, html }: ParsedMail): number =>
  [subject, from?.text, text, html || ''].join('\n').match(/\uFFFD|ï¿½/g)?.length ?? 0;

/** Some call them ASCII, which has none of these letters. Heads are read as UTF-8, whatever stands there. */
function withNamedLetters(source: Buffer): Buffer {
  const words = source.toString('latin1').replace(/charset="?(?:us-)?ascii"?/gi, '');
  const whole = Buffer.from(words, 'latin1');
  const end = whole.indexOf('\r\n\r\n');
  const head = whole.subarray(0, Math.max(end, 0));
  if (isUtf8(head)) return whole;
  return Buffer.concat([Buffer.from(new TextDecoder(OLD_LETTERS).decode(head)), whole.subarray(end)]);
}
