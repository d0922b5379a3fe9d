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

/** In a document without scripts, in which nothing loads. */
type CleanMail = { body: HTMLElement; styles: CSSStyleSheet };

const elements = [...MAIL_ELEMENTS, 'style'];
const attributes = [...MAIL_ATTRIBUTES, ...Object.values(PICTURE_MARKS)];

/** The browser does it itself, in no more time than reading takes; for those that cannot there is a library. */
const read = 'Sanitizer' in window ? browserReader() : libraryReader();

function browserReader(): (html: string) => HTMLElement {
  const sanitizer = new Sanitizer({ elements, attributes, dataAttributes: false, comments: false });
  return (html) => {
    const { body } = document.implementation.createHTMLDocument();
    body.setHTML(html, { sanitizer });
    return body;
  };
}

function libraryReader(): (html: string) => HTMLElement {
  const purifier = createPurifier(window);
  purifier.setConfig({
    ALLOWED_TAGS: elements,
    ALLOWED_ATTR: attributes,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    FORBID_CONTENTS: MAIL_SILENT_ELEMENTS.filter((name) => name !== 'style'),
    // Styles that stand before all words would else be taken for the head of a page.
    FORCE_BODY: true,
    RETURN_DOM: true,
  });
  // There is no body in a page that is made of frames.
  return (html) =>
    (purifier.sanitize(html) as unknown as HTMLElement | null) ?? document.createElement('body');
}

/** What concerns all of it. Each part still has to go through `cleanPart` before it gets into the page. */
export function cleanMail(html: string): CleanMail {
  const body = read(html);
  const styles = takeStyles(body);
  cleanTables(body);
  for (const element of body.querySelectorAll('[class*="halvo-" i]')) {
    element.classList.remove(...[...element.classList].filter(isOwnClass));
  }
  return { body, styles };
}

export function cleanPart(part: ParentNode): void {
  for (const link of part.querySelectorAll('a')) openApart(link);
  for (const element of part.querySelectorAll<HTMLElement>('[style]')) cleanDeclarations(element.style);
  for (const column of part.querySelectorAll('colgroup, col')) {
    const span = column.getAttribute('span');
    if (span !== null) column.setAttribute('span', keptSpans(span, '').colspan);
  }
}

/** Of tables with more cells than this, borders that cells share would take seconds. */
const MOST_SHARED_BORDERS = 100_000;

function cleanTables(body: HTMLElement): void {
  const added = new Map<Node | null, number>();
  for (const cell of body.querySelectorAll<HTMLTableCellElement>(':is(td, th):is([colspan], [rowspan])')) {
    limitSpans(cell);
    added.set(cell.parentNode, (added.get(cell.parentNode) ?? 0) + cell.colSpan - 1);
  }
  for (const table of body.querySelectorAll('table')) {
    let columns = 0;
    for (const row of table.rows) columns = Math.max(columns, row.cells.length + (added.get(row) ?? 0));
    if (columns * table.rows.length > MOST_SHARED_BORDERS) {
      table.style.setProperty('border-collapse', 'separate', 'important');
    }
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
