/**
 * Sheets of the screens that the browser tests have photographed in every language, and what they tell of the texts.
 * `tests/support/every-language/look.ts` takes the pictures.
 */
import { existsSync, globSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import sharp, { type OverlayOptions } from 'sharp';
import { PICTURES, type Screen } from '../../tests/support/every-language/look.ts';
import { quote } from './catalogues.ts';

const SHEETS = `${PICTURES}/sheets`;
/** So many stand beside each other, and so high a sheet becomes: what can be read when it fills a screen. */
const ACROSS = { phone: 5, window: 2 };
const HIGHEST = 1600;
const HEAD = 28;
const GAP = 8;

type Source = { file: string; text: string; keys: readonly string[] };

/**
 * Reads all screens first, since what one is worth depends on what the others show. Phones and
 * windows are then chosen and laid out apart, and each sheet is drawn once per language. The text
 * lists come last and cover all screens, not only the chosen ones.
 */
export async function makeSheets(sources: readonly Source[]): Promise<void> {
  const screens = globSync(`${PICTURES}/*.json`)
    .toSorted()
    .map((file) => JSON.parse(readFileSync(file, 'utf8')) as Screen);
  rmSync(SHEETS, { recursive: true, force: true });
  mkdirSync(SHEETS, { recursive: true });
  const notes: string[] = [];
  const sheets: Promise<void>[] = [];
  for (const [kind, own] of Map.groupBy(screens, ({ width }) => (width < 600 ? 'phone' : 'window'))) {
    const chosen = worthALook(own);
    for (const [index, shown] of sheetsOf(chosen, ACROSS[kind]).entries()) {
      const name = `${kind}-${String(index + 1).padStart(2, '0')}`;
      // The first screen names the languages for its whole sheet, so the screens on it need the
      // same languages in `misfits`, even where nothing is amiss.
      const languages = ['en', ...Object.keys(shown[0]?.misfits ?? {})];
      sheets.push(
        ...languages.map((language) =>
          drawSheet(`${SHEETS}/${name}-${language}.jpg`, shown, language, ACROSS[kind]),
        ),
      );
      notes.push(...shown.map((screen, place) => noteOn(screen, `${name}, ${place + 1}`)));
    }
    console.log(`${kind}: ${chosen.length} of ${own.length} screens show every text`);
  }
  // Drawing began in the loop above. One failed sheet rejects here, and then neither the notes nor
  // the lists are written.
  await Promise.all(sheets);
  writeFileSync(`${SHEETS}/notes.txt`, notes.join('\n'));
  tellOfTexts(screens, sources);
}

/** The fewest screens on which all texts stand, and each text that does not fit somewhere. */
function worthALook(screens: readonly Screen[]): Screen[] {
  // Each round takes the screen with the most matters that no chosen one shows yet. If A shows 1,
  // 2, 3, B shows 3, 4 and C shows 4, A goes first, then B for its 4, and C adds nothing. At a tie
  // the earlier screen wins.
  const left = screens.map((screen) => ({ screen, matters: new Set(mattersOf(screen)) }));
  const chosen: Screen[] = [];
  for (;;) {
    const best = left.reduce((a, b) => (b.matters.size > a.matters.size ? b : a), left[0] ?? NOTHING);
    if (best.matters.size === 0) break;
    chosen.push(best.screen);
    // A copy, because the loop below also empties the chosen screen's own set. Read live, it would
    // be empty by the time later screens are reached, and they would keep what is already covered.
    const seen = [...best.matters];
    for (const { matters } of left) for (const matter of seen) matters.delete(matter);
  }
  return chosen.toSorted((a, b) => (a.test < b.test ? -1 : 1));
}

/** Screens of one height stand together. */
function sheetsOf(screens: readonly Screen[], across: number): Screen[][] {
  const byHeight = screens.toSorted((a, b) => a.height - b.height);
  const sheets: Screen[][] = [];
  // Height left on the current sheet; 0 makes the first row open one. Rows of 700 leave 900, then
  // 200, so a third such row starts a new sheet. A row above 1600 still gets a sheet, and the
  // negative rest sends the next row to another.
  let room = 0;
  for (let first = 0; first < byHeight.length; first += across) {
    const row = byHeight.slice(first, first + across);
    const height = row.at(-1)?.height ?? 0;
    if (height > room) {
      sheets.push([]);
      room = HIGHEST;
    }
    sheets.at(-1)?.push(...row);
    room -= height;
  }
  return sheets;
}

const NOTHING = { screen: {} as Screen, matters: new Set<string>() };

const mattersOf = ({ keys, misfits }: Screen): string[] => [
  ...keys,
  ...Object.entries(misfits).flatMap(([language, all]) =>
    all.map(({ kind, text }) => `${language} ${kind} ${text}`),
  ),
];

async function drawSheet(
  path: string,
  screens: readonly Screen[],
  language: string,
  across: number,
): Promise<void> {
  const width = Math.max(...screens.map((screen) => screen.width)) + GAP;
  const height = Math.max(...screens.map((screen) => screen.height)) + HEAD + GAP;
  const parts = screens.flatMap((screen, index): OverlayOptions[] => {
    const left = (index % across) * width;
    const top = Math.floor(index / across) * height;
    const input = `${PICTURES}/${screen.name}-${language}.jpg`;
    // A run that was broken off leaves some out.
    if (!existsSync(input)) return [];
    // The marks come second so that they lie over the picture, which starts `HEAD` lower to leave
    // room for the number.
    return [
      { input, left, top: top + HEAD },
      { input: marksOn(screen, language, index + 1), left, top },
    ];
  });
  const size = {
    width: width * Math.min(across, screens.length),
    height: height * Math.ceil(screens.length / across),
  };
  const sheet = sharp({ create: { ...size, channels: 3, background: '#fff' } });
  await sheet.composite(parts).jpeg({ quality: 88 }).toFile(path);
}

/** The screen's number over it, and frames around what does not fit. */
function marksOn({ width, height, misfits }: Screen, language: string, number: number): Buffer {
  // A box at 10, 50 of 100 by 20 gets a frame at 8, 76 of 104 by 24: two pixels more on each side,
  // and moved down by `HEAD` like the picture.
  const frames = (misfits[language] ?? []).map(
    ({ box: [x, y, across, down] }) =>
      `<rect x="${x - 2}" y="${y + HEAD - 2}" width="${across + 4}" height="${down + 4}" fill="none" stroke="red" stroke-width="2"/>`,
  );
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height + HEAD}">
      <text x="4" y="20" font-family="sans-serif" font-size="18">${number}</text>${frames.join('')}
    </svg>`,
  );
}

const noteOn = ({ name, test, path, misfits }: Screen, place: string): string =>
  [
    `${place}: ${test} (${path}, ${name})`,
    ...Object.entries(misfits).flatMap(([language, all]) =>
      all.map(({ kind, text }) => `  ${language} ${kind}: ${text}`),
    ),
  ].join('\n');

function tellOfTexts(screens: readonly Screen[], sources: readonly Source[]): void {
  const onScreens = new Set(screens.flatMap(({ keys }) => keys));
  const said = new Set(linesOf(`${PICTURES}/said.txt`).map((line) => JSON.parse(line) as string));
  const keys = new Set(sources.flatMap((source) => source.keys));
  const unseen = [...keys].filter((key) => !onScreens.has(key) && !said.has(key));
  // The two counts need not add up to the total: of 100 texts with 60 in pictures and 25 only in
  // `said.txt`, this tells 60 and 15.
  console.log(
    `Of ${keys.size} texts, ${[...keys].filter((key) => onScreens.has(key)).length} stand in pictures; ${unseen.length} were said by no page of any test.`,
  );
  // A key that two files use is listed and counted once for each file, so the folder counts can
  // add up to more than `unseen`.
  const byFolder = Map.groupBy(
    sources.flatMap(({ file, keys }) =>
      keys.filter((key) => unseen.includes(key)).map((key) => ({ folder: folderOf(file), key })),
    ),
    ({ folder }) => folder,
  );
  const rows = [...byFolder].toSorted(([, a], [, b]) => b.length - a.length);
  writeFileSync(
    `${SHEETS}/unseen.txt`,
    rows
      .map(
        ([folder, all]) => `${folder}: ${all.length}\n${all.map(({ key }) => `  ${quote(key)}`).join('\n')}`,
      )
      .join('\n'),
  );
  const screensOf = sources.filter(({ file }) => file.endsWith('.tsx'));
  const english = new Set(
    sources.flatMap(({ text }) =>
      [...text.matchAll(/inEnglish\(\s*(['"`])([^]*?)\1/g)].map(([, , words = '']) => words),
    ),
  );
  const isOurs = (text: string) => /\p{L}{2}/u.test(text) && !keys.has(text) && !english.has(text);
  const bare = new Set(screens.flatMap((screen) => screen.bare ?? []).filter(isOurs));
  // A bare text that no `.tsx` file holds, such as a name filled in from data, is dropped.
  // Otherwise only the first file that holds it is named.
  const unmarked = [...bare].flatMap((text) => {
    const source = screensOf.find((one) => isWrittenIn(text, one.text));
    return source ? [`${source.file}: ${quote(text)}`] : [];
  });
  writeFileSync(`${SHEETS}/unmarked.txt`, unmarked.toSorted().join('\n'));
  console.log(`${unmarked.length} texts of the source stand on screens without a mark.`);
  console.log(`${SHEETS}: the sheets, notes.txt, unseen.txt, unmarked.txt`);
}

const folderOf = (file: string): string => file.split('/').slice(0, 2).join('/');

/**
 * The marks around the text must touch it, so `Open` is not found in `'Open all'`, nor in an
 * element that puts it on a line of its own.
 */
const isWrittenIn = (text: string, source: string): boolean =>
  [`'${text}'`, `"${text}"`, `\`${text}\``, `>${text}<`].some((written) => source.includes(written));

/**
 * Dropping empty lines matters for `said.txt`: the end after its last line break would make
 * `JSON.parse` throw.
 */
const linesOf = (file: string): string[] =>
  existsSync(file) ? readFileSync(file, 'utf8').split('\n').filter(Boolean) : [];
