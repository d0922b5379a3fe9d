/** The PDF of one e-mail, printed by the browser that this computer has. */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Member } from '#server/core/accounts.ts';
import { BROWSER_PARAMETERS, findBrowser, withBrowserFolder } from '#server/core/files/browser.ts';
import { runProgram } from '#server/core/files/programs.ts';
import { encodedName } from '#server/core/files.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import { zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import { atMost } from '#shared/at-most.ts';
import { ownDayQuery } from '#shared/rules/own-day.ts';
import { pdfFileName } from '#shared/vocabulary/emails.ts';
import { messageOnTicket, messagesOf } from '../messages/messages.ts';
import { visibleTicket } from '../public/access.ts';
import { emailDocument, type Reader } from './email-document.ts';

/**
 * For the browser's run alone; the time spent waiting for a turn does not count.
 */
const LONGEST_MS = 30_000;
/** Each takes up 200 MB. */
const inTurn = atMost(1);
/**
 * Includes the one being printed, so at most nine stand behind it.
 */
const MOST_WAITING = 10;
let waiting = 0;

export const emailPdfRoute = route(
  'GET',
  '/tickets/:ticket/messages/:message/print.pdf',
  { can: 'ticket.view', sees: { ticket: visibleTicket, message: messageOnTicket }, query: ownDayQuery },
  async ({ member, ticket, message: { id }, request, query }) => {
    // Looked up among the messages as this member gets them. Whatever did not go by e-mail is
    // answered as if it were not there.
    const message = messagesOf(ticket.id, member).find((one) => one.id === id);
    if (message?.via !== 'email') throw notFound('This email could not be found.');
    const browser = await findBrowser();
    if (!browser)
      return sentence('This server has no browser that could make PDFs. Print the email instead.');
    if (waiting >= MOST_WAITING) return sentence('Many PDFs are being made just now. Try again in a minute.');
    // Nothing is awaited between the check above and this line, so two requests cannot both take
    // the last place.
    waiting += 1;
    try {
      // The document is built within the turn as well, so the pictures of waiting e-mails are not
      // in memory yet.
      const pdf = await inTurn(async () =>
        printed(browser, await emailDocument(message, readerOf(member, query.tz)), request.signal),
      );
      return new Response(new Uint8Array(pdf), {
        headers: {
          'content-type': 'application/pdf',
          'content-disposition': `inline; filename*=UTF-8''${encodedName(pdfFileName(message.subject))}`,
          'cache-control': 'private, no-store',
          'x-content-type-options': 'nosniff',
        },
      });
    } catch (error) {
      // A reader who leaves early ends up here too, since the aborted signal throws.
      console.error('An e-mail could not be printed.', error);
      return sentence('The PDF could not be made. Print the email instead.');
    } finally {
      // Gives the place back however the printing ended. Otherwise ten failures would have the
      // route turn everybody away until a restart.
      waiting -= 1;
    }
  },
);

/** The answer opens in a window of its own, where nothing else would put it into words. */
const sentence = (text: string) =>
  new Response(text, { status: 503, headers: { 'content-type': 'text/plain; charset=utf-8' } });

function readerOf(member: Member, zone: string | undefined): Reader {
  // zoneFor has the last word on the zone. If it differs from the one the reader's browser named,
  // or none was named, isOwnZone is false and the printed time names its zone.
  const timeZone = zoneFor(member, zone);
  return { language: languageOf(member.membershipId), timeZone, isOwnZone: timeZone === zone };
}

function printed(browser: string, html: string, signal: AbortSignal): Promise<Buffer> {
  // The reader may have gone while this waited for its turn; then no browser is started.
  signal.throwIfAborted();
  return withBrowserFolder(async (folder) => {
    const [page, pdf] = [join(folder, 'email.html'), join(folder, 'email.pdf')];
    await writeFile(page, html);
    // The profile lies in the folder of this run, apart from any other browser's on the computer.
    // Without the header and footer switch, the browser would print the date and the page's
    // address on the paper.
    const parameters = [
      ...BROWSER_PARAMETERS,
      // The page has no address to ask for; the browser itself should not find any either.
      '--host-resolver-rules=MAP * ~NOTFOUND',
      `--user-data-dir=${join(folder, 'profile')}`,
      '--no-pdf-header-footer',
      `--print-to-pdf=${pdf}`,
      pathToFileURL(page).href,
    ];
    await runProgram(browser, parameters, { most: LONGEST_MS, signal, folder, isAwaited: true });
    // Read while still inside withBrowserFolder, so that the caller gets the bytes and needs
    // nothing from the folder afterwards.
    return await readFile(pdf);
  });
}
