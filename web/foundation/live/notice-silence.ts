/**
 * A line can be dead without a word to either end, as after a night's sleep or behind a router that started anew. The
 * browser then waits for ever. So the server lets each stream hear a beat, and a page that misses it opens another one.
 */
import { onComeBack } from '../come-back.ts';

/** The server's beats are less than half as far apart. */
const LONGEST_SILENCE_MS = 50_000;
const LOOK_EVERY_MS = 10_000;

/** An older server has none. */
let hasBeats = false;

/** Calls once when the stream has died. Returns what ends the watch. Streams of the phone app watch themselves. */
export function noticeSilence(
  stream: { addEventListener: (name: string, hear: () => void) => void },
  onSilence: () => void,
): () => void {
  const over = new AbortController();
  if (!('readyState' in stream)) return () => {};
  let heardAt = Date.now();
  stream.addEventListener('beat', () => {
    hasBeats = true;
    heardAt = Date.now();
  });
  const look = () => {
    if (!hasBeats || Date.now() - heardAt < LONGEST_SILENCE_MS) return;
    end();
    onSilence();
  };
  const timer = setInterval(look, LOOK_EVERY_MS);
  const end = () => {
    clearInterval(timer);
    over.abort();
  };
  onComeBack(look, over.signal);
  return end;
}
