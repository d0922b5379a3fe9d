/**
 * Halvo Qimo works for nobody who has not allowed it. The dialog that asks (`web/ai`) hears of every query and mutation that
 * fails for that; whoever catches such a failure themselves hands it over here.
 */
import { QIMO_CONSENT_FIELD } from '#shared/vocabulary/ai-settings.ts';
import { ApiError } from './api.ts';
import { createStore } from './store.ts';

type Opener = (runAgain?: () => void) => void;

/** Of the one dialog that is mounted. */
let opener: Opener | undefined;
/** What was refused a moment before that dialog was there. */
let early: { at: number; runAgain?: (() => void) | undefined } | undefined;
const EARLY_MS = 10_000;

/** Whether the person is being asked just now: what was refused may go on in a moment. */
export const isAskingConsent = createStore(false);

/** Returns what takes it away again. */
export function answerConsentWith(open: Opener): () => void {
  opener = open;
  if (early && Date.now() - early.at < EARLY_MS) open(early.runAgain);
  early = undefined;
  return () => {
    if (opener === open) opener = undefined;
  };
}

export const needsQimoConsent = (error: unknown): boolean =>
  error instanceof ApiError && error.code === 'forbidden' && error.fields.includes(QIMO_CONSENT_FIELD);

/** Answers whether the person is being asked. `runAgain` runs once they have allowed it. */
export function askQimoConsent(error: unknown, runAgain?: () => void): boolean {
  if (!needsQimoConsent(error)) return false;
  if (opener) opener(runAgain);
  else early = { at: Date.now(), runAgain };
  return opener !== undefined;
}
