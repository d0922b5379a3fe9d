/** Builds an entry and all that it imports as one plain script. */
import { join } from 'node:path';
import { build, type Rollup } from 'vite';

export async function singleScript(entry: string, target: string): Promise<string> {
  // Leaves the project's own Vite configuration out and writes nothing to disk; the code comes
  // back in memory. Vite answers with one result or a list, so both are made a list.
  const [built] = (await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    build: {
      write: false,
      target,
      rolldownOptions: {
        input: join(import.meta.dirname, '..', entry),
        output: { format: 'iife', entryFileNames: 'script.js' },
      },
    },
  }).then((result) => [result].flat())) as Rollup.RollupOutput[];
  const [chunk] = built?.output ?? [];
  return chunk?.code ?? '';
}
