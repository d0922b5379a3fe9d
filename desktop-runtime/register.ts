/**
 * Gives `import … from 'electron'` this runtime, and the process what Electron's own program gives it. Tests name
 * another platform in DESKTOP_RUNTIME_PLATFORM to see what the app does there.
 */

import { registerHooks } from 'node:module';
import { release } from 'node:os';
import { join } from 'node:path';
import { getBuiltinModule } from 'node:process';

const url = new URL('./electron.ts', import.meta.url).href;

registerHooks({
  resolve: (specifier, context, next) =>
    /^electron(\/main|\/common)?$/.test(specifier) ? { url, shortCircuit: true } : next(specifier, context),
});

process.execPath = join(import.meta.dirname, 'electron');
process.getSystemVersion = release;

const platform = process.env.DESKTOP_RUNTIME_PLATFORM;
if (platform) {
  // Node's own modules look at the platform once, when they are first used.
  for (const name of ['child_process', 'fs/promises', 'http2', 'os', 'stream/promises'])
    getBuiltinModule(name);
  Object.defineProperty(process, 'platform', { value: platform });
}
