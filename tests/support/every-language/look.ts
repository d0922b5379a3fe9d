/**
 * Every screen in every language, without a test of its own: where a test checks a screen with `expectAccessible`, its
 * texts are exchanged for those of other languages, measured, photographed and put back. This happens only while
 * VARNO_LANGUAGES names languages ("de ar"); `npm run words -- sheets` puts the pictures together. With "en" alone it
 * takes none, and notes which texts the tests show.
 */
import { createHash } from 'node:crypto';
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs';
import { type Browser, type Frame, type Page, test } from '@playwright/test';
import { isLanguage, writingDirection } from '#shared/languages.ts';
import { wordsOf } from '../words.ts';
import { findMisfits, type Misfit } from './measuring.ts';
import { findTexts, noteTexts, type Said, showTexts } from './noting.ts';

export const PICTURES = '.cache/languages';

/** What is noted beside the pictures of a screen, of which there is one for each language. */
export type Screen = {
  name: string;
  test: string;
  path: string;
  width: number;
  height: number;
  /** The texts on it. */
  keys: string[];
  /** What else there is to read: people's own words, and texts that nobody marked. */
  bare: string[];
  /** By language: what does not fit, although the English does. */
  misfits: Record<string, Misfit[]>;
};

const wishes = (process.env.VARNO_LANGUAGES ?? '').split(/[\s,]+/).filter(isLanguage);
const languages = wishes.filter((code) => code !== 'en');
const wordsIn = Object.fromEntries(['en' as const, ...languages].map((code) => [code, wordsOf(code)]));
const PHONE = { width: 390, height: 844 };
/** Of a page that goes on below its window, so much more is looked at. */
const MOST_BELOW = 1200;

/** Has all pages of this browser number their texts. */
export function numberTexts(browser: Browser): void {
  if (wishes.length === 0) return;
  mkdirSync(PICTURES, { recursive: true });
  const told = new Set<string>();
  const newContext = browser.newContext.bind(browser);
  browser.newContext = async (options) => {
    const context = await newContext(options);
    await context.exposeFunction('varnoTellKeys', (keys: string[]) => {
      const news = keys.filter((key) => !told.has(key));
      for (const key of news) told.add(key);
      appendFileSync(`${PICTURES}/said.txt`, news.map((key) => `${JSON.stringify(key)}\n`).join(''));
    });
    await context.addInitScript(noteTexts);
    return context;
  };
}

/** Texts by the width of their screen: where all have been seen before, there is nothing new to look at. */
const photographed = new Set<string>();
const screensOfTest = new Map<string, number>();

/** Photographs what the page shows now, as wide as it is and as on a phone. */
export async function lookAtLanguages(page: Page): Promise<void> {
  if (languages.length === 0) return;
  const { testId, titlePath } = test.info();
  const own = page.viewportSize() ?? PHONE;
  const number = (screensOfTest.get(testId) ?? 0) + 1;
  screensOfTest.set(testId, number);
  const id = createHash('sha256').update(testId).digest('hex').slice(0, 8);
  for (const size of own.width > PHONE.width ? [own, PHONE] : [own]) {
    if (size !== own) await page.setViewportSize(size);
    await settle(page);
    const height = size.height + Math.min(await page.evaluate(outOfSight), MOST_BELOW);
    if (height > size.height) await page.setViewportSize({ ...size, height });
    const frames = await framesWithTexts(page);
    const found = await Promise.all(frames.map((frame) => frame.evaluate(findTexts)));
    const keys = found.flatMap(({ marked, said }) => keysIn(marked, said));
    const news = keys.filter((key) => !photographed.has(`${size.width} ${key}`));
    if (news.length === 0) continue;
    for (const key of news) photographed.add(`${size.width} ${key}`);
    const screen: Screen = {
      name: `${id}-${number}-${size.width}`,
      test: titlePath.join(' › '),
      path: new URL(page.url()).pathname,
      width: size.width,
      height,
      keys,
      bare: found.flatMap(({ bare }) => bare),
      misfits: {},
    };
    const usual = new Set<string>();
    for (const language of ['en' as const, ...languages]) {
      for (const frame of frames) {
        const { marked, said } = await frame.evaluate(findTexts);
        const texts: Record<string, string> = Object.fromEntries(
          marked.map((text) => [text, inLanguage(text, said, language)]),
        );
        await frame.evaluate(showTexts, { lang: language, dir: writingDirection(language), texts });
      }
      await settle(page);
      const misfits = (await Promise.all(frames.map((frame) => frame.evaluate(findMisfits)))).flat();
      if (language === 'en') for (const { place } of misfits) usual.add(place);
      else screen.misfits[language] = misfits.filter(({ place }) => !usual.has(place));
      const path = `${PICTURES}/${screen.name}-${language}.jpg`;
      await page.screenshot({ path, type: 'jpeg', quality: 88, scale: 'css' });
    }
    for (const frame of frames) await frame.evaluate(showTexts, { lang: 'en', dir: 'ltr', texts: {} });
    writeFileSync(`${PICTURES}/${screen.name}.json`, JSON.stringify(screen));
  }
  await page.setViewportSize(own);
  await settle(page);
}

async function framesWithTexts(page: Page): Promise<Frame[]> {
  const notes = await Promise.all(
    page.frames().map(async (frame) => {
      // Where a test has chosen another language, it looks at that one itself.
      const texts = await frame
        .evaluate(() => 'varnoSaid' in window && document.documentElement.lang === 'en')
        .catch(() => false);
      return texts ? [frame] : [];
    }),
  );
  return notes.flat();
}

/** How much higher the window has to be for the whole page, or the whole dialog. */
const outOfSight = () =>
  Math.max(
    ...[document.documentElement, ...document.querySelectorAll('[role="dialog"], [role="dialog"] *')].map(
      (element) =>
        element === document.documentElement || /auto|scroll/.test(getComputedStyle(element).overflowY)
          ? element.scrollHeight - element.clientHeight
          : 0,
    ),
  );

/** Until what moves has come to rest, such as a menu that follows its button. */
const settle = (page: Page) =>
  page.evaluate(async () => {
    const frame = () => new Promise((next) => requestAnimationFrame(next));
    await frame();
    await frame();
    const passing = document.getAnimations().filter(({ effect }) => {
      const { iterations = 1, duration } = effect?.getComputedTiming() ?? {};
      return iterations !== Infinity && Number(duration) < 2000;
    });
    await Promise.allSettled(passing.map(({ finished }) => finished));
  });

/** Numbers and what stands between them. Two numbers can follow each other. */
const piecesOf = (marked: string): string[] => marked.match(/[\u200B\u00AD]{16}|[^\u200B\u00AD]+/g) ?? [];
const saidAs = (piece: string, said: readonly Said[]): Said | undefined =>
  /^[\u200B\u00AD]/.test(piece)
    ? said[Number.parseInt(piece.replaceAll('\u200B', '0').replaceAll('\u00AD', '1'), 2)]
    : undefined;

function inLanguage(marked: string, said: readonly Said[], language: string): string {
  const pieces = piecesOf(marked);
  let text = '';
  for (let at = 0; at < pieces.length; at++) {
    const piece = pieces[at] ?? '';
    const one = saidAs(piece, said);
    const end = pieces.indexOf(piece, at + 1);
    if (!one) text += piece;
    // Where a component has cut a text of ours in two, the number has lost its second copy.
    if (!one || end < 0) continue;
    text += say(one, said, language);
    at = end;
  }
  return text;
}

function say({ key, values = {}, piece }: Said, said: readonly Said[], language: string): string {
  const given = Object.entries(values).map(([name, value]) => [
    name,
    inLanguage(String(value), said, language),
  ]);
  const text = wordsIn[language]?.(key, Object.fromEntries(given)) ?? key;
  return piece === undefined ? text : (text.split(/\u2068?\0\u2069?/)[piece] ?? '');
}

const keysIn = (marked: readonly string[], said: readonly Said[]): string[] => [
  ...new Set(marked.flatMap(piecesOf).flatMap((piece) => saidAs(piece, said)?.key ?? [])),
];
