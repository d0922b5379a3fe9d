/** Hands links to the system: the browser, the mail program, the phone. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { headless } from './app.ts';

/** What was handed over, for tests, and whether the system has a program for links at all. */
export const handedOver: { links: string[]; refused: boolean } = { links: [], refused: false };

export const shell = {
  async openExternal(link) {
    const { href } = new URL(link);
    if (handedOver.refused) throw new Error('Failed to open URL');
    handedOver.links.push(href);
    // Without a display there is nobody to look at what opens.
    if (headless) return;
    const opener = spawn('xdg-open', [href], { stdio: 'ignore' });
    const [code] = (await once(opener, 'exit')) as [number | null];
    if (code !== 0) throw new Error('Failed to open URL');
  },
} satisfies Partial<Electron.Shell>;
