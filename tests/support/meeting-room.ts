/** A browser in a room of which each second has a tone of its own: whoever records there shows which seconds got lost. */
import { mkdtempSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from '@playwright/test';
import { speakTones } from '#server/outside/speech/tones.ts';
import { pcmToWav } from '#shared/vocabulary/wave-file.ts';
import { launchOptions } from './chromium.ts';

type Room = {
  /** Of the server. */
  address: string;
  /** Of a person who is signed in there. */
  cookies: Parameters<BrowserContext['addCookies']>[0];
};

const SECONDS = 50;

export function meetingRoom({ address, cookies }: Room) {
  const folder = mkdtempSync(join(tmpdir(), 'varno-room-'));
  const profile = join(folder, 'profile');
  let latest: BrowserContext | undefined;
  return {
    /** Opens the browser anew, with what it has kept. The tones begin with this one, each time that somebody takes the microphone. */
    open: async (firstTone: number): Promise<Page> => {
      const sound = join(folder, `${firstTone}.wav`);
      const tones = pcmToWav(speakTones(SECONDS, 48_000, firstTone), 48_000);
      writeFileSync(sound, await tones.bytes());
      latest = await chromium.launchPersistentContext(profile, {
        ...launchOptions,
        baseURL: address,
        args: [
          ...launchOptions.args,
          '--use-fake-device-for-media-stream',
          '--use-fake-ui-for-media-stream',
          `--use-file-for-fake-audio-capture=${sound}%noloop`,
        ],
      });
      await latest.addCookies(cookies);
      return latest.newPage();
    },
    /** As when the power goes. The browser's own lock names its process. */
    kill: () =>
      process.kill(Number(readlinkSync(join(profile, 'SingletonLock')).split('-').at(-1)), 'SIGKILL'),
    end: async () => {
      await latest?.close().catch(() => {});
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
