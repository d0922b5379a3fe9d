/*
 * Puts the state of a mailbox's older email into words: the counting, its result or failure, and
 * how far bringing it in has come. Counting hides everything else; without a count there is just
 * the failure or a note that nothing was checked; with a count come the amounts, the sizes and the
 * history. Unknown values are left out or shown as "?", not as zero.
 */
import type { ReactNode } from 'react';
import type { OlderMail } from '#shared/records/mailboxes.ts';
import { formatNumber, formatSize } from '#web/foundation/format.ts';
import { knownMailErrorText } from '#web/foundation/mail-errors.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './housekeeping-dialog.module.css';

/** How much e-mail there is from before the mailbox was connected, and how far it has been brought in. */
export function OlderMailSummary({ older }: { older: OlderMail }) {
  const { measuring, error, count, history } = older;
  if (measuring) return translate('Counting…');
  // Null without an error. It is kept apart from the count because a failed recount can stand next
  // to the numbers of an earlier one.
  const failure = error && (
    <span className={style.reason}>
      <Badge tone="bad">{translate('Could not count: {reason}', { reason: reasonText(error) })}</Badge>
    </span>
  );
  if (count === null) return failure || translate('Not checked yet');
  return (
    <span className={style.summary}>
      {failure}
      <span>
        {countText(older, count)}
        {sizeText(older)}
      </span>
      <HistoryText history={history} />
    </span>
  );
}

function countText({ sentCount }: OlderMail, count: number): string {
  const received =
    count === 1
      ? translate('1 older email')
      : translate('{count} older emails', { count: formatNumber(count) });
  // Null (not known) and 0 (none sent) both leave the sent part out.
  return sentCount ? `${received} ${translate('and {n} sent', { n: formatNumber(sentCount) })}` : received;
}

function sizeText({ bytes, sentBytes, storeBytes, sentStoreBytes }: OlderMail): string {
  // One known half is enough: 2 MB received with the sent size unknown reads "2 MB". With both
  // null the part disappears instead of claiming 0.
  const onServer = together(bytes, sentBytes);
  const here = together(storeBytes, sentStoreBytes);
  return [
    onServer === null ? '' : translate(', {size} on the server', { size: formatSize(onServer) }),
    here === null ? '' : translate(' · about {size} in Halvo Varno', { size: formatSize(here) }),
  ].join('');
}

/** Null while neither is known. */
export const together = (one: number | null, other: number | null): number | null =>
  one === null && other === null ? null : (one ?? 0) + (other ?? 0);

function HistoryText({
  history: { state, done, total, folder, error },
}: Pick<OlderMail, 'history'>): ReactNode {
  // The total may still be unknown while a run is going; 40 done then reads "40 of ?".
  const progress = translate('{done} of {total}', {
    done: formatNumber(done),
    total: total === null ? '?' : formatNumber(total),
  });
  switch (state) {
    case 'running':
      return (
        <span>
          <Badge tone="sky">{translate('Bringing in: {progress}', { progress })}</Badge>
          {folder === 'sent' && ` · ${translate('now the Sent folder')}`}
        </span>
      );
    case 'paused':
      return <span>{translate('Paused: {progress}', { progress })}</span>;
    case 'storage_full':
      return (
        <span>
          <Badge tone="bad">{translate('Stopped: Halvo Varno storage is full')}</Badge> {progress}
        </span>
      );
    // Shows what was brought in without the total, as there is nothing left to compare it with.
    case 'done':
      return <span>{translate('Brought in {n}', { n: formatNumber(done) })}</span>;
    case 'failed':
      return (
        <span className={style.reason}>
          <Badge tone="bad">{translate('Stopped: {reason}', { reason: reasonText(error) })}</Badge> {progress}
        </span>
      );
    case 'none':
      return null;
  }
}

/**
 * A null code, or one without known words, falls back to the general reason, so a code new to the
 * web side still gives a readable sentence.
 */
const reasonText = (code: string | null): string =>
  knownMailErrorText(code) ?? translate('the server did not answer');
