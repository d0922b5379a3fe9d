/**
 * What runs in the pages while the browser tests look at every language. Each function goes there by itself, so it
 * uses nothing outside of itself.
 */
import type { WordValues } from '#shared/words.ts';
import type { NoteText } from '#web/foundation/words.ts';

/** A text that a page has said, with its values; those can hold marked texts, too. */
export type Said = { key: string; values?: WordValues; piece?: 0 | 1 };

type Place = { read: () => string; write: (text: string) => void; marked: string; shown: string };

type NotingWindow = {
  varnoNoteText?: NoteText;
  /** Takes the keys of texts that are said for the first time. */
  varnoTellKeys?: (keys: string[]) => Promise<void>;
  varnoSaid: Said[];
  varnoPlaces: Place[];
};

/**
 * From now on each text stands between two copies of its number, written in U+200B and U+00AD: nobody sees them, and
 * Playwright overlooks them.
 */
export function noteTexts(): void {
  const page = window as unknown as NotingWindow;
  const numbers = new Map<string, number>();
  const keys = new Set<string>();
  let untold: string[] = [];
  page.varnoSaid = [];
  page.varnoPlaces = [];
  const tell = () => {
    page.varnoTellKeys?.(untold).catch(() => {});
    untold = [];
  };
  page.varnoNoteText = (text, key, values, piece) => {
    if (text === '') return text;
    const id = JSON.stringify([key, values, piece]);
    const number = numbers.get(id) ?? page.varnoSaid.push({ key, values, piece }) - 1;
    numbers.set(id, number);
    if (!keys.has(key)) {
      if (untold.length === 0) setTimeout(tell);
      untold.push(key);
      keys.add(key);
    }
    const mark = number.toString(2).padStart(16, '0').replaceAll('0', '\u200B').replaceAll('1', '\u00AD');
    return mark + text + mark;
  };
}

/** All texts of the page that hold numbers, with what the numbers stand for; `bare`: those that hold none. */
export function findTexts(): { marked: string[]; said: Said[]; bare: string[] } {
  const page = window as unknown as NotingWindow;
  const isMarked = (text: string) => /[\u200B\u00AD]{16}/.test(text);
  const places = page.varnoPlaces.filter(({ read, shown }) => read() === shown);
  const add = (read: Place['read'], write: Place['write']) => {
    const text = read();
    if (isMarked(text)) places.push({ read, write, marked: text, shown: text });
  };
  const bare = new Set<string>();
  const nodes = document.createTreeWalker(document, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    const here = node;
    if (here instanceof Text) {
      if (!isMarked(here.data)) bare.add(here.data.trim());
      add(
        () => here.data,
        (text) => {
          here.data = text;
        },
      );
    } else if (here instanceof Element) {
      for (const { name } of here.attributes)
        add(
          () => here.getAttribute(name) ?? '',
          (text) => here.setAttribute(name, text),
        );
    }
  }
  page.varnoPlaces = places;
  return { marked: [...new Set(places.map(({ marked }) => marked))], said: page.varnoSaid, bare: [...bare] };
}

type Shown = { lang: string; dir: string; texts: Record<string, string> };

/** Shows other texts in their places, or the marked ones again. What the page has changed meanwhile stays. */
export function showTexts({ lang, dir, texts }: Shown): void {
  for (const place of (window as unknown as NotingWindow).varnoPlaces) {
    if (place.read() !== place.shown) continue;
    place.shown = texts[place.marked] ?? place.marked;
    place.write(place.shown);
  }
  document.documentElement.lang = lang;
  document.documentElement.dir = dir;
}
