/** The emoji that a person used last, kept on the device. Their names are in the catalogue, which loads later. */

import { keepOnDevice, readFromDevice } from '../device/device-storage.ts';
import { keptTexts } from '../device/kept-json.ts';

const KEY = 'varno.emoji.recent';
export const RECENT_EMOJI_MOST = 16;

/** Newest first. The device may hold anything; the catalogue knows which of them are emoji. */
export const storedEmoji = (): string[] => keptTexts(readFromDevice(KEY));

/** For emoji that went into a text; reactions are remembered by themselves. */
export function rememberEmoji(emoji: string): void {
  const others = storedEmoji().filter((other) => other !== emoji);
  keepOnDevice(KEY, JSON.stringify([emoji, ...others].slice(0, RECENT_EMOJI_MOST)));
}
