/** Every text that people read, out of the source of the pages and the server. */
import { globSync, readFileSync } from 'node:fs';
import { readServerTexts } from './server-texts.ts';
import { readTexts } from './source-texts.ts';

/** What only we read. */
const exclude = ['**/*.test.*', '**/testing.*', 'web/foundation/ui/kit-page/**'];

export function readAllTexts() {
  const files = globSync('{web,packages/varno-shared/src}/**/*.{ts,tsx}', { exclude })
    .toSorted()
    .map((file) => ({ file, text: readFileSync(file, 'utf8') }));
  const sources = files.map(({ file, text }) => ({ file, text, ...readTexts(file, text) }));
  const said = globSync('server/**/*.ts')
    .toSorted()
    .flatMap((file) => readServerTexts(file, readFileSync(file, 'utf8')).map((key) => ({ file, key })));
  const keys = [...new Set([...sources.flatMap((source) => source.keys), ...said.map(({ key }) => key)])];
  return { files, sources, said, keys };
}
