/** An e-mail as a page of its own that nothing has to be fetched for: its pictures stand in it, and no script runs. */
import { readFile } from 'node:fs/promises';
import { pathOf } from '#server/core/files.ts';
import { wordsIn } from '#server/core/words.ts';
import { type Language, writingDirection } from '#shared/languages.ts';
import type { Attachment, TicketMessage } from '#shared/records/messages.ts';
import type { FileKind } from '#shared/vocabulary/files.ts';
import { PICTURE_MARKS } from '#shared/vocabulary/mail-html.ts';
import { wordKey } from '#shared/words.ts';

/**
 * Shuts out everything but styles within the page and pictures written as data: addresses, which
 * is why withPictures has to put the files themselves into the HTML.
 */
const POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:";

/** Whoever sends more means to fill the memory. */
const MOST_PICTURE_BYTES = 40 * 1024 * 1024;

/**
 * A kind that is not here is passed over by withPictures. Its picture then has no src, and
 * MAIL_STYLE hides it.
 */
const PICTURE_TYPES: Partial<Record<FileKind, string>> = {
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
};

/** `isOwnZone`: they live by its clocks. Otherwise the time names it. */
export type Reader = { language: Language; timeZone: string; isOwnZone: boolean };

export async function emailDocument(
  message: TicketMessage,
  { language, timeZone, isOwnZone }: Reader,
): Promise<string> {
  const { subject, from, to, cc, at, text, attachments } = message;
  // A long time adds the seconds and the name of the zone to the short one.
  const timeStyle = isOwnZone ? 'short' : 'long';
  const format = new Intl.DateTimeFormat(language, { dateStyle: 'medium', timeStyle, timeZone });
  const say = await wordsIn(language);
  const sender = from.name && from.email ? `${from.name} <${from.email}>` : (from.email ?? from.name);
  const facts: [name: string, value: string | null][] = [
    [say(wordKey('From')), sender],
    [say(wordKey('To')), to.join(', ')],
    [say(wordKey('Cc')), cc.join(', ')],
    [say(wordKey('Date')), format.format(new Date(at))],
    [say(wordKey('Subject')), subject],
  ];
  // An empty list joins to an empty string, so an e-mail without Cc gets no such row.
  const rows = facts.flatMap(([name, value]) =>
    value ? [`<tr><th>${name}</th><td dir="auto">${escaped(value)}</td></tr>`] : [],
  );
  const html = message.html && (await withPictures(message.html, attachments));
  const listed = attachments.filter(({ inline }) => !inline);
  const files = listed.map(({ name, size }) => `<li dir="auto">${escaped(name)} (${sizeText(size)})</li>`);
  // The e-mail's HTML stands in a shadow root, so that its style rules do not reach the table and
  // headings around it, nor STYLE's rules the e-mail. Without HTML, the plain text is shown
  // instead.
  return `<!doctype html>
<html lang="${language}" dir="${writingDirection(language)}">
<head>
<meta charset="utf-8">
<meta http-equiv="content-security-policy" content="${POLICY}">
<title>${escaped(subject ?? say(wordKey('Email')))}</title>
<style>${STYLE}</style>
</head>
<body>
<table>${rows.join('')}</table>
${
  html
    ? `<div><template shadowrootmode="open"><style>${MAIL_STYLE}</style><div class="mail" dir="auto">${html}</div></template></div>`
    : `<pre dir="auto">${escaped(text)}</pre>`
}
${files.length > 0 ? `<h2>${say(wordKey('Attachments'))}</h2><ul>${files.join('')}</ul>` : ''}
</body>
</html>`;
}

/** Puts the pictures that came with the e-mail where it shows them. */
async function withPictures(html: string, attachments: readonly Attachment[]): Promise<string> {
  let whole = html;
  let bytes = 0;
  for (const { file } of attachments) {
    const type = file && PICTURE_TYPES[file.kind];
    // Without a file this would end in "undefined", but then there is no type either and the
    // attachment is skipped.
    const mark = `${PICTURE_MARKS.file}="${file?.id}"`;
    if (!type || !whole.includes(mark)) continue;
    // Counted before reading, so a picture that goes over the limit is never loaded. After 30 MB,
    // one of 15 MB makes 45 and ends the loop; later ones stay out too, however small.
    bytes += file.size;
    if (bytes > MOST_PICTURE_BYTES) break;
    // One after the other, or they would fill the memory.
    const content = await readFile(pathOf(file.id)).catch(() => undefined);
    // Fills in every place that shows this picture. Base64 has no dollar sign, which replaceAll
    // would otherwise read as a pattern.
    if (content) whole = whole.replaceAll(mark, `src="data:${type};base64,${content.toString('base64')}"`);
  }
  return whole;
}

/**
 * The ampersand has to come first, or the "&lt;" made from "<" would turn into "&amp;lt;".
 */
const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

/**
 * Kilobytes are rounded up, so a file of one byte shows as 1 KB rather than 0. 1,572,864 bytes
 * show as 1.5 MB.
 */
const sizeText = (bytes: number): string =>
  bytes < 1024 * 1024 ? `${Math.ceil(bytes / 1024)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`;

const STYLE = `
@page { margin: 16mm; }
body { margin: 0; font: 11pt/1.5 system-ui, sans-serif; color: #1d2129; overflow-wrap: anywhere; }
table { border-collapse: collapse; margin-block-end: 8mm; }
th { padding: 0; padding-inline-end: 1.5em; text-align: start; vertical-align: top; font-weight: 600; color: #5b6270; }
td { padding: 0; }
pre { margin: 0; font: inherit; white-space: pre-wrap; }
h2 { margin: 8mm 0 2mm; font-size: 11pt; }
ul { margin: 0; padding-inline-start: 1.4em; }`;

/**
 * Goes inside the shadow root, which STYLE's own rules do not reach; that is why pre is set here
 * again.
 */
const MAIL_STYLE = `
.mail { color-scheme: only light; }
* { max-inline-size: 100%; }
table { max-inline-size: none; border-collapse: collapse; }
img { block-size: auto; }
img:not([src]) { display: none; }
pre { white-space: pre-wrap; }
blockquote { margin: 0.4em 0; padding-inline-start: 0.9em; border-inline-start: 3px solid #d5d9e0; color: #5b6270; }`;
