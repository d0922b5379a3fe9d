/*
 * Finds one e-mail of a ticket by the two ids in the route and lays it out as a sheet: facts,
 * body, names of attachments. Printing by itself waits for two things in turn. An HTML body must
 * first report through `onShown`, then a fixed pause runs; plain text needs the pause alone. The
 * button prints at once and leaves that sequence as it is.
 */
import { Printer } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useParams } from 'react-router';
import type { TicketMessage } from '#shared/records/messages.ts';
import { formatDateTime, formatFileSize } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { MailHtmlView } from '#web/mail/public/mail-view.tsx';
import { useTicketOnce } from '../queries.ts';
import style from './print-email-page.module.css';

/** One e-mail on its own, for paper. It begins to print by itself. */
export function PrintEmailPage() {
  const { id = '', messageId = '' } = useParams();
  const { data: ticket, error } = useTicketOnce(id);
  // A message of the ticket that did not come or go by e-mail counts as not found, so the page
  // then shows the notice.
  const message = ticket?.messages.find((one) => one.id === messageId && one.via === 'email');
  return (
    <main className={style.page}>
      {!ticket && (error ? <ErrorNotice error={error} /> : <Loading />)}
      {ticket && !message && <Notice kind="info">{translate('This email could not be found.')}</Notice>}
      {message && <PrintedEmail message={message} />}
    </main>
  );
}

/** What has no picture yet is laid out by then. */
const LAYOUT_MS = 700;

function PrintedEmail({ message }: { message: TicketMessage }) {
  const { subject, html, attachments } = message;
  // Without HTML no `MailHtmlView` is drawn and nobody would call `onShown`, so plain text has to
  // start as ready or it would never print.
  const [hasPictures, setHasPictures] = useState(!html);
  // Outlives new renders without causing one, so that the page prints by itself at most once while
  // it stays mounted.
  const isPrinted = useRef(false);
  useEffect(() => {
    document.title = subject || translate('Email');
  }, [subject]);
  useEffect(() => {
    if (!hasPictures || isPrinted.current) return undefined;
    const timer = setTimeout(() => {
      // Set when the timer fires, not when it is started: a timer that the cleanup cancelled must
      // not count as printed, or the next run of the effect would give up.
      isPrinted.current = true;
      window.print();
    }, LAYOUT_MS);
    return () => clearTimeout(timer);
  }, [hasPictures]);
  // Keeps one identity over all renders. Being called again is harmless, since the state is true
  // already.
  const onShown = useCallback(() => setHasPictures(true), []);
  // Inline files are left out of the list of names only; `MailHtmlView` still gets them.
  const files = attachments.filter(({ inline }) => !inline);
  return (
    <>
      <h1 className={text.hidden}>{subject || translate('Email')}</h1>
      <div className={style.bar}>
        <Button icon={<Printer />} onClick={() => window.print()}>
          {translate('Print')}
        </Button>
      </div>
      <table className={style.facts}>
        <tbody>
          {factsOf(message).map(
            ([name, value]) =>
              value && (
                <tr key={name}>
                  <th scope="row">{name}</th>
                  <td dir="auto">{value}</td>
                </tr>
              ),
          )}
        </tbody>
      </table>
      {html ? (
        <MailHtmlView
          print
          html={html}
          files={attachments.flatMap(({ file }) => file ?? [])}
          onShown={onShown}
        />
      ) : (
        <p dir="auto" className={style.text}>
          {message.text}
        </p>
      )}
      {files.length > 0 && (
        <section className={style.files}>
          <h2>{translate('Attachments')}</h2>
          <ul>
            {files.map(({ name, size }, place) => (
              // oxlint-disable-next-line react/no-array-index-key -- several can have the same name
              <li key={place}>
                <bdi>{name}</bdi> ({formatFileSize(size)})
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  );
}

function factsOf({ from, to, cc, at, subject }: TicketMessage): [name: string, value: string | null][] {
  const sender = from.name && from.email ? `${from.name} <${from.email}>` : (from.email ?? from.name);
  return [
    [translate('From'), sender],
    [translate('To'), withCommas(to)],
    [translate('Cc'), withCommas(cc)],
    [translate('Date'), formatDateTime(at)],
    [translate('Subject'), subject],
  ];
}
