/** How mail programs begin the message that is being answered. */
const quoteStartPattern = /^(On .{4,200}wrote:\s*|-{2,}\s*Original Message|From: .+)$/;

/** Parts a plain text e-mail into what its sender wrote and the earlier messages below it. */
export function splitQuoted(text: string): { fresh: string; earlier: string | null } {
  const lines = text.split('\n');
  const lastOwnLine = lines.findLastIndex((line) => !line.startsWith('>') && line.trim() !== '');
  const start = lines.findIndex(
    (line, number) =>
      number > 0 && ((number > lastOwnLine && line.startsWith('>')) || quoteStartPattern.test(line.trim())),
  );
  if (start < 0) return { fresh: text, earlier: null };
  return { fresh: lines.slice(0, start).join('\n').trimEnd(), earlier: lines.slice(start).join('\n') };
}

/** The words that begin the lines above a quoted message, in the languages of mail programs. */
const quoteHeaderWords = {
  from: 'From|De|Von|Van|Da|Fra|Från|Od|От|Від|Desde',
  sent: 'Sent|Date|Envoyé|Gesendet|Enviado|Verzonden|Inviato|Data|Datum|Fecha|Отправлено|Надіслано',
  subject: 'Subject|Objet|Betreff|Asunto|Onderwerp|Oggetto|Assunto|Emne|Ämne|Temat|Тема',
  to: 'To|Cc|À|An|Aan|A|Para|Til|Till|Do|Кому',
};
export const startsWithFrom = new RegExp(`^(?:${quoteHeaderWords.from})(?:\\s?:|$)`);
const otherLines = [quoteHeaderWords.sent, quoteHeaderWords.to, quoteHeaderWords.subject].map(
  (words) => new RegExp(`(?:^|\\s)(?:${words})\\s?:`),
);

/** Whether a text can have such a header at all, which few have. */
const subjectLine = new RegExp(`(?:${quoteHeaderWords.subject})\\s*:`);
export const mayHaveQuoteHeader = (text: string): boolean => subjectLine.test(text);

/** `head`: how a paragraph begins, on one line. */
export const isQuoteHeader = (head: string): boolean =>
  startsWithFrom.test(head) && otherLines.every((line) => line.test(head));
