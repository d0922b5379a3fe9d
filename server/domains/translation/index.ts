/**
 * Messages in the reader's language.
 *
 * public/translator.ts   asks the translation server
 * messages.ts            what people read, each text translated once for all of them
 */
import { run, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { TranslatedDraft, TranslationStatus } from '#shared/records/translation.ts';
import { draftTranslationRule, translationsRule } from '#shared/rules/translation.ts';
import { translationsFor, translationTables } from './messages.ts';
import { translateText, translatorIsAvailable } from './public/translator.ts';

export const domain: Domain = {
  name: 'translation',
  after: ['chat'],
  tables: translationTables,
  notExported: ['translations'],
  atEnd: {
    // A recordId may be that of a chat message or of an e-mail, so no foreign key can clear these
    // rows; the handlers here do it.
    chatMessage: ({ messageId }) => {
      run(sql`delete from translations where recordId = ${messageId}`);
    },
    email: ({ ticketMessageId }) => {
      run(sql`delete from translations where recordId = ${ticketMessageId}`);
    },
    ticket: ({ ticketId }) => {
      // Both lists are read within the delete itself, so the ticket's e-mails and the
      // conversations about it must still be in the database when this runs.
      const emails = sql`select id from ticketMessages where ticketId = ${ticketId}`;
      const discussed = sql`select messages.id from messages join conversations on conversations.id = conversationId
          where ticketId = ${ticketId}`;
      run(sql`delete from translations where recordId in (${emails} union all ${discussed})`);
    },
  },
  routes: [
    route(
      'GET',
      '/translations/status',
      { guests: true },
      (): TranslationStatus => ({ available: translatorIsAvailable() }),
    ),
    route(
      'POST',
      '/translations',
      { can: 'everyone', guests: true, body: translationsRule },
      ({ member, body }) => {
        // Asked first, so without a translator even translations that are already kept are not
        // handed out.
        needTranslator();
        return translationsFor(member, body);
      },
    ),
    route(
      'POST',
      '/translations/draft',
      { can: 'ticket.work', body: draftTranslationRule },
      async ({ body: { text, target } }): Promise<TranslatedDraft> => {
        needTranslator();
        // Nothing of a draft is stored: the same text sent twice is translated twice.
        const translated = await translateText(text, target, { isAwaited: true });
        // Here numbers may also be 'none', where a kept translation of a message has null.
        if (translated) return { text: translated.text, numbers: translated.numbers };
        throw new Refusal(409, 'not_translated', 'There is nothing in this text that could be translated.');
      },
    ),
  ],
};

/**
 * Both POST routes refuse through this with a 409; the status route lets a client find out
 * beforehand.
 */
function needTranslator(): void {
  if (translatorIsAvailable()) return;
  throw new Refusal(409, 'not_available', 'Translation is not available on this Halvo Varno yet.');
}
