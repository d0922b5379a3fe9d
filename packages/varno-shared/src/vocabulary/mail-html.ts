/**
 * What is left of an e-mail's HTML. The server cleans each e-mail by these lists when it comes in, and the view cleans
 * it again with the browser's own parser: whatever is not named here is dropped.
 */

/** Their text stays when others are dropped. */
export const MAIL_ELEMENTS: readonly string[] = (
  'a abbr address article aside b bdi bdo big blockquote br caption center cite code col colgroup dd del dfn dir div ' +
  'dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd li main mark ol p pre q rp rt ' +
  'ruby s samp section small span strike strong sub sup table tbody td tfoot th thead time tr tt u ul var wbr'
).split(' ');

/** What of these stands inside them is no text of the e-mail. */
export const MAIL_SILENT_ELEMENTS: readonly string[] = (
  'applet audio canvas datalist embed frameset iframe math noembed noframes object option script select style ' +
  'svg template textarea title video xmp'
).split(' ');

/** `class`, `id`, `type` and `style` tell where earlier messages begin. */
export const MAIL_ATTRIBUTES: readonly string[] = (
  'abbr align alt bgcolor border cellpadding cellspacing class color colspan dir face frame headers height href hspace ' +
  'id lang noshade nowrap reversed role rowspan rules scope size span start style title type valign value vspace width'
).split(' ');

/** What values of styles may call: none of these loads anything, or takes long to paint as filters do. */
export const MAIL_STYLE_FUNCTIONS: readonly string[] = (
  'calc clamp color color-mix conic-gradient hsl hsla hwb inset lab lch linear-gradient matrix max min oklab ' +
  'oklch radial-gradient rect repeating-linear-gradient repeating-radial-gradient rgb rgba rotate scale scalex scaley ' +
  'skew skewx skewy translate translatex translatey'
).split(' ');

/** Browsers lay these out, or paint them, for ever. */
export function isEndlessLayout(property: string, value: string): boolean {
  const name = property.toLowerCase();
  if (/^(column(s|-count|-width)|counter-.+|quotes)$/.test(name)) return true;
  if (name === 'display') return /grid/i.test(value);
  if (name === 'text-shadow') return isWideShadow(value);
  // Such a text may stand before thousands of elements.
  if (/^(content|list-style|list-style-type)$/.test(name)) return value.length > 60 || /quote/i.test(value);
  return false;
}

/** Letters may have one shadow of a few pixels. */
function isWideShadow(value: string): boolean {
  const lengths = value.replace(/#[\da-f]+|\b(rgb|hsl)a?\([^()]*\)/gi, '');
  if (/[(,]/.test(lengths)) return true;
  return [...lengths.matchAll(/([\d.]+)([a-z]*)/gi)].some(
    ([, length, unit = '']) => Number(length) > 10 || !/^(px)?$/i.test(unit),
  );
}

/** More than any newsletter has. Browsers hold each element against each of them. */
export const MOST_SELECTORS = 2000;

/** With `~`, browsers look for each element through all that stand before it. */
export const isEndlessSelector = (selector: string): boolean => /~(?!=)/.test(selector);

const MOST_COLUMNS = 30;
const MOST_SPANNED = 100;

/** As much of a table as one cell may take up: borders are worked out for each column in each row. */
export function keptSpans(colspan: string, rowspan: string): { colspan: string; rowspan: string } {
  const [columns, rows] = [colspan, rowspan].map((span) => Math.max(1, Number.parseInt(span, 10) || 1)) as [
    number,
    number,
  ];
  const keptColumns = Math.min(columns, MOST_COLUMNS);
  const keptRows = Math.min(rows, Math.floor(MOST_SPANNED / keptColumns));
  return { colspan: String(keptColumns), rowspan: String(keptRows) };
}

/** The server's own marks on pictures, in place of a source: nothing loads by itself. */
export const PICTURE_MARKS = {
  /** A file that came with the e-mail. */
  file: 'data-file-id',
  /** An address on the internet. */
  remote: 'data-remote-src',
  /** The same, of a picture behind an element. */
  remoteBackground: 'data-remote-background',
} as const;

export const MAIL_LINK_SCHEMES: readonly string[] = ['http:', 'https:', 'mailto:', 'tel:'];

/** Classes of the view's own buttons and marks, which no e-mail may take. */
export const isOwnClass = (name: string): boolean => name.toLowerCase().startsWith('halvo-');
