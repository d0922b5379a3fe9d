/*
 * Parses a chat text into blocks, flattens these to inline parts, and gathers addresses from link
 * parts and from what findContactParts sees in plain text.
 */
import { findContactParts } from './find-contact-parts.ts';
import type { Inline } from './inline.ts';
import { type Block, parseChatText } from './parse-chat-text.ts';

/** The web addresses that pages draw as links in a chat text, each once. */
export function linksIn(text: string): string[] {
  if (!/https?:\/\/|www\./i.test(text)) return [];
  const links = parseChatText(text).flatMap(inlineIn).flatMap(linksOf);
  // The Set keeps first places. Other schemes and addresses that do not parse are dropped.
  return [...new Set(links)].filter((link) => /^https?:\/\//i.test(link) && URL.canParse(link));
}

function inlineIn(block: Block): Inline[] {
  if (block.type === 'pre') return [];
  if (block.type === 'table') return [block.head, ...block.rows].flat(2);
  return block.type === 'ul' || block.type === 'ol' ? block.items.flat() : block.c;
}

function linksOf(part: Inline): string[] {
  if (part.type === 'link') return [part.href];
  if (part.type === 'text') {
    return findContactParts(part.v).flatMap((found) => (found.type === 'link' ? found.href : []));
  }
  return part.type === 'code' ? [] : part.c.flatMap(linksOf);
}
