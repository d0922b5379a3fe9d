/** Finds the earlier messages that mail programs leave below an answer. */
import { isQuoteHeader, mayHaveQuoteHeader, startsWithFrom } from '#shared/vocabulary/quoted-text.ts';

/** How common mail programs mark them; `isQuote` of `shown-text.ts` knows the same. */
const knownQuoteSelectors =
  '.gmail_quote, .gmail_quote_container, blockquote[type="cite"], #divRplyFwdMsg, .yahoo_quoted, .moz-cite-prefix, ' +
  '.protonmail_quote';
/** Where everything, or every element of a kind, that follows beside one belongs to them. */
const followedByQuotes = [
  ['#appendonsend', '*'],
  ['#divRplyFwdMsg', '*'],
  ['.moz-cite-prefix', 'blockquote'],
] as const;

/** What quoted history carries, however it was found. */
export const mailQuoteClass = 'halvo-quote';

/** Marks the earlier messages, and tells whether there is anything else to read. */
export function markQuotes(mail: HTMLElement): { canFold: boolean } {
  const known = knownQuotes(mail);
  const quotes = known.size > 0 ? known : quotesByHeader(mail);
  // The set grows meanwhile, by one blank line above another.
  for (const quote of quotes) {
    const blank = blankLineAbove(quote);
    if (blank) quotes.add(blank);
    quote.classList.add(mailQuoteClass);
    // Such a style of their own would keep them from folding.
    if (quote.style.getPropertyPriority('display')) quote.style.setProperty('display', quote.style.display);
  }
  return { canFold: quotes.size > 0 && hasMoreThan(quotes, mail) };
}

function blankLineAbove(quote: HTMLElement): HTMLElement | undefined {
  let above = quote.previousSibling;
  while (above instanceof Text && above.data.trim() === '') above = above.previousSibling;
  return above instanceof HTMLBRElement ? above : undefined;
}

function knownQuotes(mail: HTMLElement): Set<HTMLElement> {
  const quotes = new Set(mail.querySelectorAll<HTMLElement>(knownQuoteSelectors));
  for (const [before, selector] of followedByQuotes) {
    for (const element of mail.querySelectorAll(before)) {
      for (const next of followingSiblings(element)) {
        // The rest is looked at from there.
        if (next.matches(before)) break;
        if (next.matches(selector)) quotes.add(next);
      }
    }
  }
  return quotes;
}

function* followingSiblings(element: Element): Generator<HTMLElement> {
  for (let next = element.nextElementSibling; next; next = next.nextElementSibling) yield next as HTMLElement;
}

function hasMoreThan(quotes: ReadonlySet<Node>, mail: HTMLElement): boolean {
  const walker = document.createTreeWalker(mail, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    quotes.has(node) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  );
  while (walker.nextNode()) {
    const node = walker.currentNode;
    if (node instanceof Text ? node.data.trim() !== '' : node.nodeName === 'IMG') return true;
  }
  return false;
}

const HEAD_LENGTH = 600;
const SAME_HEAD_LENGTH = 40;
const wordEnds = new Set('BR P DIV TR TD LI TABLE BLOCKQUOTE H1 H2 H3 H4 H5 H6'.split(' '));

/** A header written as text, and everything after it at every level. */
function quotesByHeader(mail: HTMLElement): Set<HTMLElement> {
  const quotes = new Set<HTMLElement>();
  const header = findHeader(mail);
  if (!header) return quotes;
  let quote = header;
  const head = quoteHeadText(header).slice(0, SAME_HEAD_LENGTH);
  for (let parent = quote.parentElement; parent && parent !== mail; parent = parent.parentElement) {
    if (!quoteHeadText(parent).startsWith(head)) break;
    quote = parent;
  }
  quotes.add(quote);
  for (let level: HTMLElement | null = quote; level && level !== mail; level = level.parentElement) {
    for (const next of followingSiblings(level)) quotes.add(next);
  }
  return quotes;
}

/**
 * The first paragraph that begins with a header. Only those that begin with a text like "From" are read: reading each
 * one's beginning would take long in an e-mail made of many empty boxes.
 */
function findHeader(mail: HTMLElement): HTMLElement | undefined {
  if (!mayHaveQuoteHeader(mail.textContent)) return undefined;
  const texts = document.createTreeWalker(mail, NodeFilter.SHOW_TEXT);
  let before: Node | null = null;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const words = text.data.trim();
    if (words === '') continue;
    if (startsWithFrom.test(words)) {
      const header = paragraphsFrom(text, before, mail).find(looksLikeQuoteHeader);
      if (header) return header;
    }
    before = text;
  }
  return undefined;
}

/** The paragraphs that begin with the text, the outermost first. */
function paragraphsFrom(text: Node, before: Node | null, mail: HTMLElement): HTMLElement[] {
  const paragraphs: HTMLElement[] = [];
  let element = text.parentElement;
  for (; element && element !== mail && !element.contains(before); element = element.parentElement) {
    if (element.matches('p, div, td')) paragraphs.unshift(element);
  }
  return paragraphs;
}

export const looksLikeQuoteHeader = (element: HTMLElement): boolean => isQuoteHeader(quoteHeadText(element));

/** How the element's text begins, on one line. */
export function quoteHeadText(element: HTMLElement, limit = HEAD_LENGTH): string {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  let text = '';
  while (text.length < limit && walker.nextNode()) {
    const node = walker.currentNode;
    if (node instanceof Text) text += node.data;
    else if (wordEnds.has(node.nodeName)) text += ' ';
  }
  return text.replace(/[\s\u00A0]+/g, ' ').trim();
}
