/** What the linter cannot see: habits of style sheets and of request rules. */
import { globSync, readFileSync } from 'node:fs';
import { generate, parse, walk } from 'css-tree';
import { expect, test } from 'vitest';

/** Where a colour is the thing's own, whatever the theme. */
const OWN_COLOURS = [
  'web/foundation/look/tokens.css',
  // Stands in e-mails, on their white ground.
  'web/mail/mail-view/mail-view.css',
  'web/boards/canvas/board-canvas.module.css',
  'web/boards/list/format-preview.module.css',
  'web/files/public/slides/slide-view.module.css',
];
/** What is on the same side in every language: coordinates, a film's time, corners that somebody chose. */
const OWN_SIDES = [
  'web/boards/screen/note-boxes.module.css',
  'web/files/attaching/attaching.module.css',
  'web/files/playing/video-player.module.css',
  'web/files/viewer/viewer.module.css',
  'web/games/group/kinds/puzzle.module.css',
  'web/notifications/cards/popup-cards.module.css',
  'web/notifications/settings/corner-picker.module.css',
  'web/present/tools/radial-menu.module.css',
];
/** Black and white that shade a film or a slide. */
const SHADE = /rgb\((0 0 0|255 255 255) ?\/ ?[\d.]+\)/g;

test('style sheets take their colours from the tokens, and turn round for those who read from right to left', () => {
  const found: string[] = [];
  for (const file of globSync('web/**/*.css')) {
    const tree = parse(readFileSync(file, 'utf8'), { positions: true, parseCustomProperty: true });
    walk(tree, {
      visit: 'Declaration',
      enter: (declaration) => {
        const { property, value, loc } = declaration;
        const text = generate(value);
        const isRaw = /#[\da-f]{3,8}\b|\b(rgba?|hsla?|hwb|lab|lch|oklab|oklch|color)\(/i.test(
          text.replaceAll(SHADE, '').replaceAll(/url\([^)]*\)/g, ''),
        );
        const hasSide =
          /(^|-)(left|right)(-|$)/.test(property) ||
          (/^(text-align|float|clear)$/.test(property) && /left|right/.test(text));
        const place = `${file}:${loc?.start.line} ${property}: ${text}`;
        if (isRaw && !OWN_COLOURS.includes(file)) found.push(`${place}: take a colour of tokens.css`);
        if (hasSide && !OWN_SIDES.includes(file)) found.push(`${place}: say inline-start or inline-end`);
      },
    });
  }
  expect(found).toEqual([]);
});

test('request rules measure texts as pages do', () => {
  // The validator's own min and max count code points.
  const measured = /\b(string|email|url)\([^()]*\)(\s*\.\w+\([^()]*\))*?\s*\.(min|max|length)\([^)]*\)/g;
  const found = globSync('packages/varno-shared/src/rules/*.ts').flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(measured)].map(
      ([text]) => `${file} ${text}: take text() or trimmedText()`,
    ),
  );
  expect(found).toEqual([]);
});
