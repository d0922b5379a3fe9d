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
  const other = await simpleParser(withReadableHead(source), { ...options, defaultTextCharset: OLD_LETTERS });
  // By its lines as they came, an e-mail is known when it comes again.
  return holesIn(other) < holesIn(mail) ? { ...other, headerLines: mail.headerLines } : mail;
}

/** Also where a sender's own words have them: those look like "ï¿½" when read the other way. */
const holesIn = ({ subject, from, text, html }: ParsedMail): number =>
  [subject, from?.text, text, html || ''].join('\n').match(/\uFFFD|ï¿½/g)?.length ?? 0;

function withReadableHead(source: Buffer): Buffer {
  const end = source.indexOf('\r\n\r\n');
  const head = source.subarray(0, Math.max(end, 0));
  if (isUtf8(head)) return source;
  return Buffer.concat([Buffer.from(new TextDecoder(OLD_LETTERS).decode(head)), source.subarray(end)]);
}
