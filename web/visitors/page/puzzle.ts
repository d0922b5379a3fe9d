/** The puzzle with which a chat begins. It is solved while the visitor writes, in steps that no letter has to wait for. */
import { sha256 } from '@noble/hashes/sha2.js';
import type { VisitorPuzzle } from '#shared/records/live-chat.ts';
import type { VisitorProof } from '#shared/rules/live-chat-visitors.ts';
import { helpJson } from '../public/help-fetch.ts';

const STEP_MS = 8;

export async function solvePuzzle(widget: string): Promise<VisitorProof> {
  const puzzle = await helpJson<VisitorPuzzle>(`/api/lc/w/${widget}/puzzle`);
  const { challenge, salt, signature, maxnumber } = puzzle;
  // The browser's own function is missing on websites without encryption.
  const wanted = Uint8Array.from(challenge.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16));
  const encoder = new TextEncoder();
  const isIt = (number: number) => {
    const hash = sha256(encoder.encode(salt + number));
    return wanted.every((byte, place) => byte === hash[place]);
  };
  for (let number = 0; number <= maxnumber; ) {
    const end = performance.now() + STEP_MS;
    for (; number <= maxnumber && performance.now() < end; number += 1) {
      if (isIt(number)) return { challenge, salt, signature, number };
    }
    // The page gets its turn.
    await new Promise((resolve) => {
      setTimeout(resolve);
    });
  }
  throw new Error('The puzzle has no answer.');
}
