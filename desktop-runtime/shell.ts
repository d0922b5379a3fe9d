/** Hands links to the system: the browser, the mail program, the phone. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout } from 'node:timers/promises';
import { headless } from './app.ts';

/** What was handed over, for tests, and whether the system has a program for links at all. */
export const handedOver: { links: string[]; refused: boolean } = { links: [], refused: false };

/** The system's opener ends at once, or turns into the program that it opens and lasts as long as that one. */
const OPENING_MS = 2000;

export const shell = {
  async openExternal(link) {
    const { href } = new URL(link);
    if (handedOver.refused) throw new Error('Failed to open URL');
    handedOver.links.push(href);
    // Without a display there is nobody to look at what opens.
    if (headless) return;
    const opener = spawn('xdg-open', [href], { stdio: 'ignore', detached: true });
    opener.unref();
    const [code] = (await Promise.race([once(opener, 'exit'), setTimeout(OPENING_MS, [0])])) as [
      number | null,
    ];
    if (code !== 0) throw new Error('Failed to open URL');
  },
} satisfies Partial<Electron.Shell>;
