/** What people type with the small markup of chat, as an e-mail: formatted, and in words that read well without it. */
import { escapeHtml, type MailBody } from '../vocabulary/signatures.ts';
import { findContactParts } from './find-contact-parts.ts';
import type { Inline } from './inline.ts';
import { type Block, parseChatText, type Table } from './parse-chat-text.ts';

/**
 * Parses once and writes the same blocks in both forms. Line ends become \n first, as the later
 * steps look for that alone. Blocks of the text need a blank line between them; in HTML their
 * margins keep them apart.
 */
export function chatTextToMail(text: string): MailBody {
  const blocks = parseChatText(text.replace(/\r\n?/g, '\n'));
  return { text: blocks.map(plainBlock).join('\n\n'), html: blocks.map(htmlBlock).join('') };
}

function plainBlock(block: Block): string {
  if (block.type === 'p') return plain(block.c);
  // With the m flag, ^ matches at every line, so a quote of two lines gets two marks.
  if (block.type === 'quote') return plain(block.c).replace(/^/gm, '> ');
  if (block.type === 'pre') return block.v;
  if (block.type === 'table') {
    return [block.head, ...block.rows].map((row) => row.map(plain).join(' | ')).join('\n');
  }
  // An ordered list counts on from its own start: with start 3, places 0 and 1 become "3." and
  // "4.".
  const sign = (place: number) => (block.type === 'ol' ? `${block.start + place}.` : '-');
  return block.items.map((item, place) => `${sign(place)} ${plain(item)}`).join('\n');
}

/**
 * Goes down through parts that hold other parts in `c` and keeps only their words, so bold within
 * italics loses both marks.
 */
const plain = (parts: readonly Inline[]): string =>
  parts
    .map((part) => {
      if (part.type === 'link') return part.href;
      return 'c' in part ? plain(part.c) : part.v;
    })
    .join('');

/** Mail apps keep only what stands on the elements themselves. */
const GAP = 'margin:0 0 1em 0';
const CELL = 'border:1px solid #d0d7de;padding:4px 8px';

const QUOTE = `${GAP};padding-left:12px;border-left:3px solid #d0d7de;color:#57606a`;
const CODE = 'font-family:monospace';

/**
 * Escaping is left to whatever writes the words: this function does it for `pre`, and the other
 * blocks leave it to htmlPart. A new kind of block has to go one of these ways.
 */
function htmlBlock(block: Block): string {
  if (block.type === 'p') return `<p style="${GAP}">${html(block.c)}</p>`;
  if (block.type === 'quote') return `<blockquote style="${QUOTE}">${html(block.c)}</blockquote>`;
  if (block.type === 'pre') {
    return `<pre style="${GAP};white-space:pre-wrap;${CODE}">${escapeHtml(block.v)}</pre>`;
  }
  if (block.type === 'table') return htmlTable(block);
  const items = block.items.map((item) => `<li>${html(item)}</li>`).join('');
  return block.type === 'ol'
    ? `<ol start="${block.start}" style="${GAP}">${items}</ol>`
    : `<ul style="${GAP}">${items}</ul>`;
}

function htmlTable({ align, head, rows }: Table): string {
  const row = (cells: readonly Inline[][], tag: 'th' | 'td') => {
    // A column without an alignment of its own is set to the left.
    const written = cells.map(
      (cell, column) =>
        `<${tag} style="${CELL};text-align:${align[column] ?? 'left'}">${html(cell)}</${tag}>`,
    );
    return `<tr>${written.join('')}</tr>`;
  };
  const body = rows.map((cells) => row(cells, 'td')).join('');
  return `<table style="${GAP};border-collapse:collapse">${row(head, 'th')}${body}</table>`;
}

const TAGS = { b: 'strong', i: 'em', s: 's' } as const;

const html = (parts: readonly Inline[]): string => parts.map(htmlPart).join('');

/**
 * Only plain text is searched for addresses. Code stays as it was typed, and a link that the
 * parser found is written as it is. Other types have to stand in TAGS and hold their parts in `c`.
 */
function htmlPart(part: Inline): string {
  if (part.type === 'text') return htmlText(part.v);
  if (part.type === 'code') return `<code style="${CODE}">${escapeHtml(part.v)}</code>`;
  if (part.type === 'link') return link(part.href, part.href);
  return `<${TAGS[part.type]}>${html(part.c)}</${TAGS[part.type]}>`;
}

/** Addresses without their scheme become links too. Phones know numbers by themselves. */
const htmlText = (text: string): string =>
  findContactParts(text)
    .map((part) => {
      if (part.type === 'link') return link(part.href, part.v);
      if (part.type === 'email') return link(part.mailto, part.v);
      // Escaping comes before the line breaks, as it would otherwise turn each <br> into visible
      // text.
      return escapeHtml(part.v).replaceAll('\n', '<br>');
    })
    .join('');

/**
 * Both values are escaped, since an address may hold an & as well as the words.
 */
const link = (address: string, words: string) =>
  `<a href="${escapeHtml(address)}" style="color:#0b57d0">${escapeHtml(words)}</a>`;
