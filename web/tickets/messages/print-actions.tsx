/*
 * Offers a message for printing and as a PDF. In a browser, printing opens the app's print page in
 * a new tab, and a separate link leads to the PDF. Inside the native host the link is left out and
 * the print button hands the PDF to the host.
 */
import { FileDown, Printer } from 'lucide-react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { pdfFileName } from '#shared/vocabulary/emails.ts';
import { queryString } from '#web/foundation/api.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { ownTimeZone } from '#web/foundation/time-zones.ts';
import { IconButton, iconButtonLook } from '#web/foundation/ui/button.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './card-props.ts';

/** The phone app has no printer of its own: it opens the PDF, which can be printed and saved there. */
export function PrintActions({ message, ticketId }: Pick<CardProps, 'message' | 'ticketId'>) {
  const tellFailure = useFailureToast();
  const pdf = pdfPath(ticketId, message);
  async function print() {
    if (!nativeHost) {
      window.open(`/app/tickets/${ticketId}/print/${message.id}`);
      return;
    }
    // The click handler drops the promise that print returns, so a failure has to be caught here;
    // otherwise the user would see nothing happen.
    try {
      await nativeHost.openFile(pdf, pdfFileName(message.subject));
    } catch (error) {
      tellFailure(error);
    }
  }
  const save = translate('Save as PDF');
  return (
    <>
      <IconButton size="sm" label={translate('Print')} icon={<Printer />} onClick={() => void print()} />
      {!nativeHost && (
        <a
          href={pdf}
          target="_blank"
          rel="noopener noreferrer"
          title={save}
          aria-label={save}
          className={iconButtonLook('sm')}
        >
          <FileDown />
        </a>
      )}
    </>
  );
}

/**
 * Builds the address that both the link and the native host use. The time zone goes along in the
 * query, since the server cannot know the reader's zone by itself.
 */
const pdfPath = (ticketId: string, { id }: TicketMessage) =>
  `/api/v1/tickets/${ticketId}/messages/${id}/print.pdf${queryString({ tz: ownTimeZone() })}`;
