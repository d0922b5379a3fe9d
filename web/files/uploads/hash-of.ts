import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';

/** Takes a slow phone a few milliseconds. Then other work of the page has its turn. */
const STEP_BYTES = 256 * 1024;

/**
 * The SHA-256 of a piece, in lower-case hex, made while its bytes are read: so few of them are ever in memory. The
 * browser's own function wants all of them twice, and is missing where the app is opened without encryption.
 */
export async function hashOf(piece: Blob): Promise<string> {
  const hash = sha256.create();
  const reader = piece.stream().getReader();
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return bytesToHex(hash.digest());
    for (let start = 0; start < value.length; start += STEP_BYTES) {
      hash.update(value.subarray(start, start + STEP_BYTES));
      await nextTurn();
    }
    giveBack(value.buffer);
  }
}

/** Drawing a film's first picture has to come in between: until then the browser decodes one picture after the other. */
const nextTurn = (): Promise<void> =>
  'scheduler' in globalThis ? scheduler.postTask(() => {}, { priority: 'background' }) : nextMessage();

/** Where nobody looks at the page, browsers let its timers wait for a second each. */
const nextMessage = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    const end = () => {
      port1.close();
      resolve();
    };
    port1.addEventListener('message', end, { once: true });
    port1.start();
    port2.postMessage(null);
  });

/**
 * Browsers tidy up so late that they would hold most of a large file by then. What is sent to nobody they let go at once;
 * `transfer`, which only empties it, they do not.
 */
function giveBack(memory: ArrayBuffer): void {
  const { port1, port2 } = new MessageChannel();
  port2.close();
  port1.postMessage(null, [memory]);
  port1.close();
}
