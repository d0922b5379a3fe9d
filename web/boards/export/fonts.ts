/* oxlint-disable import/default -- the addresses under which the build serves the files */
/** The app's font for pictures that are painted beside the page: the page's own fonts do not reach there. */
import cyrillicItalic from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-cyrillic-ext-wght-italic.woff2?url';
import cyrillic from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-cyrillic-ext-wght-normal.woff2?url';
import moreLatinItalic from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-latin-ext-wght-italic.woff2?url';
import moreLatin from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-latin-ext-wght-normal.woff2?url';
import latinItalic from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-latin-wght-italic.woff2?url';
import latin from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-latin-wght-normal.woff2?url';
import vietnameseItalic from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-vietnamese-wght-italic.woff2?url';
import vietnamese from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-vietnamese-wght-normal.woff2?url';
import ranges from '@fontsource-variable/hanken-grotesk/unicode.json';
import type { PageDrawing } from '#shared/boards/export/page-picture.ts';
import { fontOf } from '#shared/boards/text-widths.ts';

const FILES = [
  { range: ranges.latin, normal: latin, italic: latinItalic },
  { range: ranges['latin-ext'], normal: moreLatin, italic: moreLatinItalic },
  { range: ranges.vietnamese, normal: vietnamese, italic: vietnameseItalic },
  { range: ranges['cyrillic-ext'], normal: cyrillic, italic: cyrillicItalic },
];

const { fonts } = globalThis as unknown as { fonts: FontFaceSet };

for (const { range, ...styles } of FILES) {
  for (const [style, address] of Object.entries(styles)) {
    const about = { style, weight: '100 900', unicodeRange: range };
    fonts.add(new FontFace('Hanken Grotesk Variable', `url(${address})`, about));
  }
}

/** Of all files only those with letters that stand on the page. */
export async function loadFontFor({ items, title, names }: PageDrawing): Promise<void> {
  const written = items.filter(({ kind }) => kind !== 'ink').map(({ data }) => data);
  const letters = [...new Set(JSON.stringify([title, [...names.values()], written]))].join('');
  // Without the font the picture has another one.
  await Promise.allSettled([
    fonts.load(fontOf(600, 20), letters),
    fonts.load(fontOf(600, 20, true), letters),
  ]);
}
