/** How the server spares memory. Comes before all else that it loads, or much of that lies about already. */
import { join, resolve } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { settings } from './settings.ts';

// What requests leave behind is cleared away early. It would pile up to 128 MB, and make nothing faster.
setFlagsFromString('--semi-space-growth-factor=1');
// For threads and helper processes: what makes JavaScript of our files takes half a second and 30 MB in each of them.
process.env.NODE_COMPILE_CACHE ??= join(resolve(settings.data), 'compiled-code');
