/**
 * The words of an e-mail that its reader sees. Senders hide others from people (in no size, in the colour of the paper) and
 * mean them for machines that read along. What is known to be hidden is left out here; there will always be ways to hide more.
 */
import sanitize, { type Attributes } from 'sanitize-html';
import { MAIL_ELEMENTS, MAIL_SILENT_ELEMENTS, PICTURE_MARKS } from '#shared/vocabulary/mail-html.ts';
import { ownText } from '#shared/vocabulary/quoted-text.ts';
import { textWriter } from '../reading/html-text.ts';

type Colour = readonly [red: number, green: number, blue: number];
/** How an element shows its words. A colour is null where it is not known. */
type Look = {
  /** Nothing inside can come back. */
  gone: boolean;
  hidden: boolean;
  tiny: boolean;
  colour: Colour | null;
  paper: Colour | null;
};

const BLACK: Colour = [0, 0, 0];
const WHITE: Colour = [255, 255, 255];
const PLAIN: Look = { gone: false, hidden: false, tiny: false, colour: BLACK, paper: WHITE };
const NAMED_COLOURS: Readonly<Record<string, Colour>> = { black: BLACK, white: WHITE };
/** In all three parts of a colour together. */
const LEAST_CONTRAST = 30;
const LEAST_SIZE_PX = 3;

class Enough extends Error {}

type Written = { text: string; html: string | null };

/** `html`: as it was cleaned when the e-mail came. At most `most` characters, from the beginning. */
export const shownText = (email: Written, most: number): string =>
  readShown(email, most).slice(0, most).toWellFormed();

/** What the writer of an e-mail says in it, without a word of the earlier ones that it brings along. */
export const ownWords = (email: Written, most: number): string =>
  ownText(readShown(email, most, { own: true }).replaceAll('\u00A0', ' '))
    .slice(0, most)
    .toWellFormed();

/** Up to where it is enough. `own`: earlier e-mails do not count. */
function readShown({ text, html }: Written, most: number, { own = false } = {}): string {
  if (html === null) return text;
  const written = textWriter();
  const looks: Look[] = [PLAIN];
  let styles: ReadonlyMap<string, string> = new Map();
  let length = 0;
  try {
    sanitize(html, {
      allowedTags: [...MAIL_ELEMENTS],
      allowedAttributes: false,
      parseStyleAttributes: false,
      nonTextTags: MAIL_SILENT_ELEMENTS.filter((name) => name !== 'style'),
      textFilter: (escaped, element) => {
        const words = unescaped(escaped);
        if (element === 'style') styles = hidingStyles(words);
        else if (isShown(looks.at(-1) ?? PLAIN)) {
          written.write(words);
          if (!own || !written.isQuoted()) length += words.trim().length;
          if (length > most) throw new Enough();
        }
        return '';
      },
      onOpenTag: (element, attributes) => {
        looks.push(lookOf(element, attributes, looks.at(-1) ?? PLAIN, styles));
        written.open(element, attributes);
      },
      onCloseTag: (element) => {
        looks.pop();
        written.close(element);
      },
    });
  } catch (error) {
    if (!(error instanceof Enough)) throw error;
  }
  return written.end();
}

const unescaped = (text: string) =>
  text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&');

const isShown = ({ gone, hidden, tiny, colour, paper }: Look): boolean =>
  !gone && !hidden && !tiny && !(colour && paper && distance(colour, paper) < LEAST_CONTRAST);

const distance = (one: Colour, other: Colour): number =>
  one.reduce((sum, part, place) => sum + Math.abs(part - (other[place] ?? 0)), 0);

/** Declarations by the class or id that gets them, outside of media queries: those are for some screens alone. */
function hidingStyles(sheet: string): Map<string, string> {
  const found = new Map<string, string>();
  const everywhere = sheet.replace(/@media[^{]*\{(?:[^{}]*\{[^{}]*\})*[^{}]*\}/g, '');
  for (const [, selectors = '', declarations = ''] of everywhere.matchAll(/([^{}]+)\{([^{}]*)\}/g)) {
    for (const selector of selectors.split(',')) {
      const name = /^\s*[a-z\d]*([.#][\w-]+)\s*$/i.exec(selector)?.[1];
      if (name) found.set(name, `${found.get(name) ?? ''};${declarations}`);
    }
  }
  return found;
}

function lookOf(
  element: string,
  { class: classes = '', id, style = '', color, bgcolor, ...others }: Attributes,
  around: Look,
  styles: ReadonlyMap<string, string>,
): Look {
  const names = [...classes.split(/\s+/).map((name) => `.${name}`), `#${id}`];
  const own = [...names.flatMap((name) => styles.get(name) ?? []), style].join(';');
  const picture = others[PICTURE_MARKS.remoteBackground];
  if (own === '' && !color && !bgcolor && !picture) return around;
  const declared = new Map(
    own.split(';').flatMap((declaration) => {
      const colon = declaration.indexOf(':');
      const value = declaration.slice(colon + 1).replace(/!important/i, '');
      return colon < 0
        ? []
        : [[declaration.slice(0, colon).trim().toLowerCase(), value.trim().toLowerCase()] as const];
    }),
  );
  const get = (name: string) => declared.get(name) ?? '';
  const isNothing = (name: string) => /^0*\.?0*(?:px|em|rem|pt|%)?$/.test(get(name)) && get(name) !== '';
  const gone =
    around.gone ||
    get('display') === 'none' ||
    get('mso-hide') === 'all' ||
    (get('opacity') !== '' && Number.parseFloat(get('opacity')) < 0.1) ||
    (/hidden|clip/.test(get('overflow')) && ['height', 'max-height', 'width', 'max-width'].some(isNothing)) ||
    Number.parseFloat(get('text-indent')) < -500;
  const visibility = get('visibility');
  const colour = get('color') || (element === 'font' ? color?.toLowerCase() : '');
  const paper = get('background-color') || get('background') || bgcolor?.toLowerCase();
  return {
    gone,
    hidden: visibility ? visibility !== 'visible' : around.hidden,
    tiny: isTiny(get('font-size'), around.tiny),
    colour: colour ? colourOf(colour, around.paper) : around.colour,
    paper: picture ? null : paper && paper !== 'none' ? colourOf(paper, around.paper) : around.paper,
  };
}

/** A share of nothing is nothing. */
function isTiny(size: string, around: boolean): boolean {
  const [, count = '', unit = ''] = /^([\d.]+)([a-z%]*)$/.exec(size) ?? [];
  if (count === '') return size === '' ? around : false;
  if (/^(?:em|%)$/.test(unit)) return around || Number(count) === 0;
  return Number(count) === 0 || (/^(?:px|pt)$/.test(unit) && Number(count) < LEAST_SIZE_PX);
}

/** What cannot be seen through shows what is behind it. */
function colourOf(text: string, behind: Colour | null): Colour | null {
  if (text === 'transparent') return behind;
  const hex = /^#([\da-f]{3,8})$/.exec(text)?.[1];
  if (hex) {
    const size = hex.length < 6 ? 1 : 2;
    const part = (place: number) =>
      Number.parseInt(hex.slice(place * size, (place + 1) * size).repeat(3 - size), 16);
    return [part(0), part(1), part(2)];
  }
  const parts = /^rgba?\(([\d.]+)[ ,]+([\d.]+)[ ,]+([\d.]+)(?:[ ,/]+([\d.]+))?\)$/.exec(text);
  if (!parts) return NAMED_COLOURS[text] ?? null;
  const [, red, green, blue, alpha = '1'] = parts;
  return Number(alpha) < 0.1 ? behind : [Number(red), Number(green), Number(blue)];
}
