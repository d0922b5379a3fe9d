/*
 * Turns the reason code of a chat's hand-over into a phrase in the reader's language, ready to be
 * put into a longer sentence.
 */
import type { ChatHandOver } from '#shared/records/tickets.ts';
import { wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * `satisfies` demands a phrase for every reason in the record type, so a new reason fails type
 * checking until it is worded here.
 */
const REASONS = {
  tree_end: wordKey('the visitor reached a hand-over step'),
  asked_person: wordKey('the visitor asked for a person'),
  unsure: wordKey('Halvo Qimo wasn’t sure of the answer'),
  prices: wordKey('the visitor asked about prices'),
  after_hours: wordKey('the vavado was closed'),
  qimo_failed: wordKey('Halvo Qimo couldn’t answer'),
  too_long: wordKey('the chat ran long'),
} as const satisfies Record<ChatHandOver['reason'], string>;

/** Why the assistant passed a live chat to the team. */
export const handOverReasonText = (reason: ChatHandOver['reason']): string => translate(REASONS[reason]);
