/**
 * The second cleaning of an e-mail. The server has cleaned it with a parser of its own; this one reads it as this very
 * browser does, so that nothing gets through where the two disagree.
 */
import createPurifier from 'dompurify';
import {
  isOwnClass,
  keptSpans,
  MAIL_ATTRIBUTES,
  MAIL_ELEMENTS,
  MAIL_LINK_SCHEMES,
  MAIL_SILENT_ELEMENTS,
  MOST_SELECTORS,
  PICTURE_MARKS,
} from '#shared/vocabulary/mail-html.ts';
import { cleanDeclarations, cleanRules } from './clean-styles.ts';

type CleanMail = { nodes: DocumentFragment; styles: CSSStyleSheet };

const purifier = createPurifier(window);
purifier.setConfig({
  ALLOWED_TAGS: [...MAIL_ELEMENTS, 'style'],
  ALLOWED_ATTR: [...MAIL_ATTRIBUTES, ...Object.values(PICTURE_MARKS)],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  FORBID_CONTENTS: MAIL_SILENT_ELEMENTS.filter((name) => name !== 'style'),
  // Styles that stand before all words would else be taken for the head of a page.
  FORCE_BODY: true,
  RETURN_DOM: true,
});
/** Reads it in a document without scripts, in which nothing loads. */
export function cleanMail(html: string): CleanMail {
  // There is none in a page that is made of frames.
  const body = (purifier.sanitize(html) as unknown as HTMLElement | null) ?? document.createElement('body');
  const styles = takeStyles(body);
  for (const link of body.querySelectorAll('a')) openApart(link);
  for (const element of body.querySelectorAll<HTMLElement>('[style]')) cleanDeclarations(element.style);
  for (const table of body.querySelectorAll('table')) cleanTable(table);
  for (const column of body.querySelectorAll('colgroup, col')) {
    const span = column.getAttribute('span');
    if (span !== null) column.setAttribute('span', keptSpans(span, '').colspan);
  }
  for (const element of body.querySelectorAll('[class*="halvo-" i]')) {
    element.classList.remove(...[...element.classList].filter(isOwnClass));
  }
  const all = new Range();
  all.selectNodeContents(body);
  return { nodes: all.extractContents(), styles };
}

/** Of tables with more cells than this, borders that cells share would take seconds. */
const MOST_SHARED_BORDERS = 100_000;

function cleanTable(table: HTMLTableElement): void {
  let columns = 0;
  for (const { cells } of table.rows) {
    let wide = 0;
    for (const cell of cells) {
      if (cell.hasAttribute('colspan') || cell.hasAttribute('rowspan')) limitSpans(cell);
      wide += cell.colSpan;
    }
    columns = Math.max(columns, wide);
  }
  if (columns * table.rows.length > MOST_SHARED_BORDERS) {
    table.style.setProperty('border-collapse', 'separate', 'important');
  }
}

function limitSpans(cell: HTMLTableCellElement): void {
  const { colspan, rowspan } = keptSpans(
    cell.getAttribute('colspan') ?? '',
    cell.getAttribute('rowspan') ?? '',
  );
  cell.setAttribute('colspan', colspan);
  cell.setAttribute('rowspan', rowspan);
}

/** Browsers hold each element against each selector. Newsletters stay far below this. */
const MOST_COMPARED = 5_000_000;

function takeStyles(body: HTMLElement): CSSStyleSheet {
  const elements = [...body.querySelectorAll('style')];
  for (const element of elements) element.remove();
  const sheet = new CSSStyleSheet();
  try {
    sheet.replaceSync(neutraliseColourScheme(elements.map(({ textContent }) => textContent).join('\n')));
    const { length } = body.querySelectorAll('*');
    cleanRules(sheet, { selectors: Math.min(MOST_SELECTORS, Math.ceil(MOST_COMPARED / length)) });
    return sheet;
  } catch {
    // The e-mail shows without its own styles.
    return new CSSStyleSheet();
  }
}

/** E-mails show on a light card whatever the device prefers, so their styles for dark ones never apply. */
export const neutraliseColourScheme = (css: string): string =>
  css
    .replace(/\(\s*prefers-color-scheme\s*:\s*dark\s*\)/gi, '(max-width: 0px)')
    .replace(/\(\s*prefers-color-scheme\s*:\s*light\s*\)/gi, '(min-width: 0px)');

function openApart(link: HTMLAnchorElement): void {
  const address = URL.parse(link.getAttribute('href') ?? '');
  if (!address || !MAIL_LINK_SCHEMES.includes(address.protocol)) link.removeAttribute('href');
  else if (address.protocol.startsWith('http')) {
    link.target = '_blank';
    link.rel = 'noopener noreferrer';
  }
}
