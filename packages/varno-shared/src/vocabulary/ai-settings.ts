import { type Word, wordKey } from '../words.ts';

/** The field that a refusal names when the person has not yet allowed the AI to work for them. */
export const QIMO_CONSENT_FIELD = 'qimo_consent';

export type QimoWorkError =
  'spend_limit_reached' | 'engine_unavailable' | 'engine_failed' | 'engine_refused' | 'interrupted';

export const QIMO_WORK_ERRORS: Record<QimoWorkError, Word> = {
  spend_limit_reached: wordKey(
    'This month’s AI spending limit is reached. Nothing more can be written until next month.',
  ),
  engine_unavailable: wordKey('Halvo Qimo is not ready to write just now. Please try again later.'),
  engine_failed: wordKey('Halvo Qimo did not answer properly. Nothing was charged. Please try again.'),
  engine_refused: wordKey(
    'The AI engine refused to read this one, perhaps because of something written in it. Nothing was charged.',
  ),
  interrupted: wordKey('This was interrupted before it finished. Nothing was charged. Please try again.'),
};
