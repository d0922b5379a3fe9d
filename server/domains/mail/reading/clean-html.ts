/**
 * Turns the HTML of an e-mail into what may be stored and shown: elements, attributes and styles by an allow-list, no
 * address that loads anything by itself, and links that leave the app in a window of their own.
 */
import { randomUUID } from 'node:crypto';
import sanitize, { type Attributes } from 'sanitize-html';
import {
  isOwnClass,
  keptSpans,
  MAIL_ATTRIBUTES,
  MAIL_ELEMENTS,
  MAIL_LINK_SCHEMES,
  MAIL_SILENT_ELEMENTS,
  PICTURE_MARKS,
} from '#shared/vocabulary/mail-html.ts';
import { type CleanStyle, cleanDeclarations, cleanStyleSheet } from './clean-css.ts';
import { textWriter } from './html-text.ts';
import { webAddress } from './web-address.ts';

export type CleanHtml = {
  html: string;
  text: string;
  /** The id that the HTML has for each picture that came with the e-mail, by its `cid:` or `data:` address. */
  pictures: ReadonlyMap<string, string>;
};

const LONGEST_HTML = 1_000_000;
/** Reading gets slow far beyond this. */
const DEEPEST_HTML = 1000;
/** Boxes in boxes that browsers can lay out. The words of deeper ones stay. */
const DEEPEST_SHOWN = 200;

/** Nothing for HTML that is longer or nested deeper than any mail program would make it. */
export function cleanHtml(given: string): CleanHtml | undefined {
  const { html, original } = withShortPictures(given);
  if (html.length > LONGEST_HTML) return undefined;
  const seen: Seen = { pictures: new Map(), styles: new Map() };
  const text = textWriter();
  const styles: string[] = [];
  let depth = 0;
  try {
    const clean = sanitize(html, {
      allowedTags: [...MAIL_ELEMENTS],
      // They are chosen in `cleanAttributes`.
      allowedAttributes: false,
      parseStyleAttributes: false,
      nestingLimit: DEEPEST_SHOWN,
      nonTextTags: MAIL_SILENT_ELEMENTS.filter((name) => name !== 'style'),
      transformTags: {
        '*': (tagName, attributes) => ({ tagName, attribs: cleanAttributes(tagName, attributes, seen) }),
      },
      textFilter: (escaped, element) => {
        if (element === 'style') styles.push(unescaped(escaped));
        else text.write(original(unescaped(escaped)));
        return element === 'style' ? '' : original(escaped);
      },
      onOpenTag: (element, attributes) => {
        depth += 1;
        if (depth > DEEPEST_HTML) throw new TooDeep();
        text.open(element, attributes);
      },
      onCloseTag: (element) => {
        depth -= 1;
        text.close(element);
      },
    });
    const style = cleanStyleSheet(styles.join('\n'));
    return {
      html: style ? `<style>${style}</style>${clean}` : clean,
      text: text.end(),
      pictures: new Map([...seen.pictures].map(([address, id]) => [original(address), id])),
    };
  } catch (error) {
    if (error instanceof TooDeep) return undefined;
    throw error;
  }
}

/**
 * Pictures that are written out in the HTML are no text, however long they are. While it is read, a short name stands for
 * each; `original` puts them back.
 */
function withShortPictures(given: string): { html: string; original: (text: string) => string } {
  const beginning = `data:image/${randomUUID()}-`;
  const pictures: string[] = [];
  const html = given.replace(/(?<=(["']))data:image\/[^"'<>]*(?=\1)/gi, (picture) => {
    pictures.push(picture);
    return `${beginning}${pictures.length - 1};`;
  });
  const name = new RegExp(`${beginning}(\\d+);`, 'g');
  const original = (text: string) => text.replace(name, (_, place: string) => pictures[Number(place)] ?? '');
  return { html, original: pictures.length > 0 ? original : (text) => text };
}

class TooDeep extends Error {}

/** Newsletters repeat the same few styles on hundreds of elements. */
type Seen = { pictures: Map<string, string>; styles: Map<string, CleanStyle> };

function cleanAttributes(element: string, given: Attributes, { pictures, styles }: Seen): Attributes {
  const clean: Attributes = {};
  for (const name of MAIL_ATTRIBUTES) if (given[name] !== undefined) clean[name] = given[name];
  if (clean.class)
    clean.class = clean.class
      .split(/\s+/)
      .filter((name) => !isOwnClass(name))
      .join(' ');
  if (clean.role !== 'presentation') delete clean.role;
  const spans = keptSpans(clean.colspan ?? '', clean.rowspan ?? '');
  if (clean.colspan) clean.colspan = spans.colspan;
  if (clean.rowspan) clean.rowspan = spans.rowspan;
  if (clean.span) clean.span = keptSpans(clean.span, '').colspan;

  const { style, background } = cleanStyle(given.style ?? '', styles);
  if (style) clean.style = style;
  else delete clean.style;
  const remoteBackground = background ?? webAddress(given.background ?? '');
  if (remoteBackground) clean[PICTURE_MARKS.remoteBackground] = remoteBackground;

  delete clean.href;
  if (element === 'a' && given.href) Object.assign(clean, linkTo(given.href));
  if (element === 'img') Object.assign(clean, pictureFrom(given, pictures));
  return clean;
}

function cleanStyle(css: string, styles: Seen['styles']): CleanStyle {
  const clean = styles.get(css) ?? cleanDeclarations(css);
  styles.set(css, clean);
  return clean;
}

function linkTo(address: string): Attributes {
  const url = URL.parse(address);
  if (!url || !MAIL_LINK_SCHEMES.includes(url.protocol)) return {};
  const apart = url.protocol.startsWith('http') && { target: '_blank', rel: 'noopener noreferrer' };
  return { href: url.href, ...apart };
}

function pictureFrom(
  { src = '', srcset = '', alt = '' }: Attributes,
  pictures: Map<string, string>,
): Attributes {
  const address = src.trim() || srcset.trim().split(/[\s,]/, 1)[0] || '';
  const remote = webAddress(address);
  if (remote) return { alt, [PICTURE_MARKS.remote]: remote };
  if (!/^(cid:|data:image\/)/i.test(address)) return { alt };
  const id = pictures.get(address) ?? randomUUID();
  pictures.set(address, id);
  return { alt, [PICTURE_MARKS.file]: id };
}

/** Takes back what the cleaning did to a text. */
const unescaped = (text: string) =>
  text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&');
