/**
 * A chat begins with a puzzle that costs a visitor's browser a moment, and whoever wants to begin thousands as many. Each
 * counts once.
 */

import { randomBytes } from 'node:crypto';
import { createChallenge, extractParams, verifySolution } from 'altcha-lib/v1';
import { nowInMs } from '#server/core/clock.ts';
import type { VisitorPuzzle } from '#shared/records/live-chat.ts';
import type { VisitorProof } from '#shared/rules/live-chat-visitors.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';

/** A quarter of a second on a slow phone, as long as somebody needs for the first word. */
const LARGEST_NUMBER = 50_000;
/** For whoever thinks about what to write. */
const LIFE_MS = HOUR_MS;

/** After a restart, pages solve another one. */
const hmacKey = randomBytes(32).toString('hex');

export async function newPuzzle(): Promise<VisitorPuzzle> {
  const expires = new Date(nowInMs() + LIFE_MS);
  const { challenge, salt, signature } = await createChallenge({
    hmacKey,
    maxnumber: LARGEST_NUMBER,
    expires,
  });
  return { challenge, salt, signature, maxnumber: LARGEST_NUMBER };
}

export async function isSolved(proof: VisitorProof): Promise<boolean> {
  const answer = { algorithm: 'SHA-256', ...proof } as const;
  const { expires } = extractParams(answer);
  return Number(expires) * 1000 > nowInMs() && (await verifySolution(answer, hmacKey, false));
}
