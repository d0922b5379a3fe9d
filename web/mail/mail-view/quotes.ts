/** Finds the earlier messages that mail programs leave in an answer. */
import { beginsForwarded, foldedLines, type MailLine, quoteMarkOf } from '#shared/vocabulary/quoted-text.ts';
import { IN_LINE } from './long-texts.ts';

/** What folds away carries it. */
export const mailQuoteClass = 'halvo-quote';

/** Marks the earlier messages that fold away, and tells whether there are any. */
export function markQuotes(mail: HTMLElement): { canFold: boolean } {
  const lines = linesIn(mail);
  const folded = foldedLines(lines);
  if (!folded.includes(true)) return { canFold: false };
  for (let at = lines.length - 1; at > 0; at -= 1) {
    if (folded[at] && !lines[at - 1]?.text.trim()) folded[at - 1] = true;
  }
  const quoted = new Set(lines.flatMap(({ nodes }, at) => (folded[at] ? nodes : [])));
  markAll(mail, quoted);
  return { canFold: true };
}

/** `nodes`: those without any inside. */
type Line = MailLine & { nodes: ChildNode[] };
type Place = Pick<Line, 'quoted' | 'box'>;

/** The lines of an e-mail as people see them. */
function linesIn(mail: HTMLElement): Line[] {
  const lines: Line[] = [];
  let line: Line | undefined;
  const add = (node: ChildNode, text: string, place: Place) => {
    if (!line) lines.push((line = { text: '', nodes: [], ...place }));
    line.text += text;
    line.nodes.push(node);
  };
  const read = (parent: Element, place: Place, isHolder = false) => {
    let quoted = place.quoted;
    let isCited = false;
    for (const node of parent.childNodes) {
      if (!(node instanceof HTMLElement)) {
        add(node, (node.textContent ?? '').replace(/\s+/g, ' '), { ...place, quoted });
        continue;
      }
      const mark = quoted ? undefined : markOf(node);
      quoted ||= mark === 'rest';
      isCited ||= node.classList.contains('moz-cite-prefix');
      const isQuote = quoted || mark === 'quote' || ((isCited || isHolder) && node.nodeName === 'BLOCKQUOTE');
      const inside = { quoted: isQuote, box: place.box ?? (isBox(node) ? node : undefined) };
      const isApart = isQuote !== quoted || !(IN_LINE.has(node.nodeName) || node.nodeName === 'TD');
      if (isApart) line = undefined;
      if (!node.firstChild) add(node, node.nodeName === 'IMG' ? '\uFFFC' : '', inside);
      else if (mark === 'holder') readHolder(node, inside);
      else read(node, inside);
      if (isApart || node.nodeName === 'BR') line = undefined;
    }
  };
  const readHolder = (holder: HTMLElement, place: Place) => {
    const first = holder.querySelector('blockquote');
    const isWhole = !first || beginsForwarded(holder.textContent);
    const start = lines.length;
    read(holder, { ...place, quoted: isWhole }, true);
    // The head above the message, in whatever language.
    for (const one of lines.slice(start)) {
      if (isWhole || first?.contains(one.nodes[0] ?? null)) break;
      one.quoted = true;
    }
  };
  read(mail, { quoted: false, box: undefined });
  return lines;
}

const markOf = (element: HTMLElement) =>
  quoteMarkOf(element.nodeName, {
    class: element.className,
    id: element.id,
    type: element.getAttribute('type') ?? '',
  });

/** Stands apart from what is around it, as a message does below a head that only its words tell. */
const isBox = ({ nodeName, style }: HTMLElement): boolean =>
  nodeName === 'BLOCKQUOTE' || (style.borderLeftStyle === 'solid' && style.borderRightStyle !== 'solid');

/** Marks what has nothing else in it, as far out as possible. Answers whether that is so of the parent. */
function markAll(parent: Element, quoted: ReadonlySet<ChildNode>): boolean {
  const inside = Array.from(parent.childNodes, (node) => ({
    node,
    isQuoted: node instanceof HTMLElement && node.firstChild ? markAll(node, quoted) : quoted.has(node),
  }));
  if (inside.every(({ isQuoted }) => isQuoted)) return true;
  for (const { node, isQuoted } of inside) if (isQuoted) mark(node);
  return false;
}

function mark(node: ChildNode): void {
  const quote = node instanceof HTMLElement ? node : document.createElement('span');
  if (quote !== node) {
    node.replaceWith(quote);
    quote.append(node);
  }
  quote.classList.add(mailQuoteClass);
  // Such a style of their own would keep them from folding.
  const { style } = quote;
  if (style.getPropertyPriority('display')) style.setProperty('display', style.display);
}
