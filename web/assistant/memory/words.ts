/*
 * Holds the wording around what Sibbo remembers: labels for where a memory came from, reasons why
 * clients cannot be shown, and a check on text to be remembered. The two tables hold word keys,
 * which whoever shows them still has to translate, while the check returns a sentence already
 * translated, or undefined when it found no email address.
 */
import type { ClientMemoryPage } from '#shared/records/sibbo.ts';
import { hasEmailAddress } from '#shared/texts/has-email-address.ts';
import type { MemorySource } from '#shared/vocabulary/sibbo.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The Record type makes a new memory source fail to compile until it has a label here.
 */
export const memorySourceLabels: Readonly<Record<MemorySource, Word>> = {
  noticed: wordKey('Sibbo noticed'),
  remembered: wordKey('You asked Sibbo to remember'),
  person: wordKey('Added by you'),
};

/** Why the CRM tells nothing of clients. */
export const crmMemoryStatusTexts: Readonly<Record<Exclude<ClientMemoryPage['state'], 'ok'>, Word>> = {
  not_connected: wordKey(
    'Halvo CRM is not connected here. An Owner or Administrator can connect it in Settings, Connected apps.',
  ),
  not_member: wordKey('You are not in Halvo CRM for this vavado yet.'),
  not_allowed: wordKey('Your Halvo CRM role does not let you see clients.'),
  unavailable: wordKey('Halvo CRM is not answering just now. Try again in a moment.'),
};

/** What is wrong with a text that Sibbo should remember. */
export const memoryEmailCheck = (text: string): string | undefined =>
  hasEmailAddress(text)
    ? translate('Leave email addresses out. Sibbo does not keep them in its memory.')
    : undefined;
