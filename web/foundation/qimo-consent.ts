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

/** Whether the person is being asked just now: what was refused may go on in a moment. */
export const isAskingConsent = createStore(false);

/** Returns what takes it away again. */
export function answerConsentWith(open: Opener): () => void {
  opener = open;
  return () => {
    if (opener === open) opener = undefined;
  };
}

export const needsQimoConsent = (error: unknown): boolean =>
  error instanceof ApiError && error.code === 'forbidden' && error.fields.includes(QIMO_CONSENT_FIELD);

/** Answers whether the person is being asked. `runAgain` runs once they have allowed it. */
export function askQimoConsent(error: unknown, runAgain?: () => void): boolean {
  if (!opener || !needsQimoConsent(error)) return false;
  opener(runAgain);
  return true;
}
