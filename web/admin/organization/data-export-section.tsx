/*
 * Lets somebody ask for an export of the organization's data, watch it being made, download it and
 * delete it. The list comes from useExports, which reads it again by itself while an export is
 * underway, so no progress is kept here. Starting and removing are two mutations that share one
 * error notice, and both cause the list to be read again when they end. ExportRow then picks one
 * of three looks by the status of the export.
 */
import { useMutation } from '@tanstack/react-query';
import { Download } from 'lucide-react';
import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocation } from 'react-router';
import type { DataExport } from '#shared/records/organizations.ts';
import { EXPORT_LIMITS } from '#shared/vocabulary/organizations.ts';
import { formatDate, formatSize } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { SkeletonRows, Spinner } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import style from './organization.module.css';
import { exportDownloadUrl, isUnderway, removeExport, startExport, useExports } from './queries.ts';

/** Everything that an Owner can read, as one ZIP. `#export` in the address leads here. */
export function DataExportSection() {
  // The data of an earlier read stays when a later one fails, so the list remains on screen and
  // the read error shows just when there is nothing else to show.
  const { data, error, isPending } = useExports();
  const { hash } = useLocation();
  const section = useRef<HTMLElement>(null);
  // An effect event sees the hash of the latest render without being a dependency of the effects
  // that call it. The default serves the second effect, which has no hash of its own to pass.
  const showIfAsked = useEffectEvent((part = hash) => {
    if (part === '#export') section.current?.scrollIntoView({ block: 'start' });
  });
  // Runs on arrival and whenever the hash changes, so a link to #export followed on this same page
  // scrolls too. Other hashes leave the page where it is.
  useEffect(() => showIfAsked(hash), [hash]);
  // Scrolls a second time once the first read has ended, with data or with an error, since the
  // rows that replace the skeleton can move the section. It depends on isPending alone, so later
  // polls of the list do not pull the reader back here.
  useEffect(() => {
    // The list makes the page longer.
    if (!isPending) showIfAsked();
  }, [isPending]);
  const starting = useMutation({ mutationFn: startExport });
  // One mutation serves all the rows. Its variables hold the id that was last sent, and by
  // comparing it with their own id the rows find out which of them is busy.
  const removing = useMutation({ mutationFn: removeExport });
  return (
    <section ref={section} id="export" tabIndex={-1} className={classes(panel.panel, panel.form)}>
      <h2>{translate('Download your data')}</h2>
      <p>
        {translate(
          'Get everything in one ZIP file: tickets, emails, notes, customers, team chat, mailboxes, settings and every attached file, as spreadsheets and data files with a README that explains them. Passwords and sign-in tokens are never included. Only an Owner can do this.',
        )}
      </p>
      {isPending && <SkeletonRows rows={1} />}
      {!data && <ErrorNotice error={error} />}
      {data && (
        <>
          <footer>
            <Button
              variant="secondary"
              busy={starting.isPending}
              disabled={!data.canStart}
              onClick={() => {
                // The notice shows starting.error before removing.error, and mutate clears just
                // its own earlier error. Without this reset, an old failed removal would still be
                // shown after a new start that went well.
                removing.reset();
                starting.mutate();
              }}
            >
              {translate('Export my data')}
            </Button>
          </footer>
          {!data.canStart && data.reason && <Notice kind="info">{translateSaid(data.reason)}</Notice>}
          <ErrorNotice error={starting.error ?? removing.error} />
          {data.exports.length > 0 && (
            <ul aria-label={translate('Your exports')} className={classes(panel.rows, style.exports)}>
              {data.exports.map((made) => (
                <ExportRow
                  key={made.id}
                  made={made}
                  isRemoving={removing.isPending && removing.variables === made.id}
                  onRemove={() => {
                    // The other way round it matters more: a start error left standing would hide
                    // the error of this removal, because it comes first in the notice.
                    starting.reset();
                    removing.mutate(made.id);
                  }}
                />
              ))}
            </ul>
          )}
          <p className={classes(text.small, text.muted)}>
            {translate(
              'A finished export is kept for {days} days. You can make up to 3 a day, one at a time.',
              { days: EXPORT_LIMITS.days },
            )}
          </p>
        </>
      )}
    </section>
  );
}

/**
 * The row holds no state and sends no request. The section decides whether it is busy and what
 * removing does.
 */
type ExportRowProps = { made: DataExport; isRemoving: boolean; onRemove: () => void };

function ExportRow({ made, isRemoving, onRemove }: ExportRowProps) {
  const date = formatDate(made.createdAt);
  // Must come first, because the rows further down offer removal and a queued or running export
  // offers no button at all.
  if (isUnderway(made)) {
    return (
      <li>
        <b role="status">
          <Spinner />
          {translate('Being made…')}
        </b>
        <p>
          {translate('Asked for on {date}. This page updates by itself; you can leave it and come back.', {
            date,
          })}
        </p>
      </li>
    );
  }
  if (made.status === 'failed') {
    return (
      <li>
        <b>{translate('This export could not be made.')}</b>
        <p>{translate('Asked for on {date}. Nothing was lost. Try again.', { date })}</p>
        <footer>
          <Button variant="secondary" size="sm" busy={isRemoving} onClick={onRemove}>
            {translate('Remove')}
          </Button>
        </footer>
      </li>
    );
  }
  // Whatever is not queued, running or failed is shown as ready. The counts and dates may be null,
  // so each has a stand-by: no size reads as “A ZIP file”, no file count as 0 files, and no expiry
  // date falls back to the day it was made.
  return (
    <li>
      <b>{translate('Ready: made on {date}', { date })}</b>
      <p>
        {translate('{size}, with {files}. You can download it until {date}, then it is deleted.', {
          size: made.sizeBytes === null ? translate('A ZIP file') : formatSize(made.sizeBytes),
          files: filesText(made.fileCount ?? 0),
          date: formatDate(made.expiresAt ?? made.createdAt),
        })}
        {skippedText(made.skippedCount ?? 0)}
      </p>
      <footer>
        <a download href={exportDownloadUrl(made)} className={buttonLook({ size: 'sm' })}>
          <Download />
          {translate('Download the ZIP')}
        </a>
        <Button variant="secondary" size="sm" busy={isRemoving} onClick={onRemove}>
          {translate('Delete it now')}
        </Button>
      </footer>
    </li>
  );
}

/**
 * One has a phrase of its own, and zero goes with the many: 0 gives “0 files”, 1 gives “1 file”.
 */
const filesText = (count: number) =>
  count === 1 ? translate('1 file') : translate('{count} files', { count });

/**
 * The phrases begin with a space because they are set straight after the sentence about size and
 * date. With nothing skipped the result is empty and no stray space is left.
 */
function skippedText(count: number): string {
  if (count === 0) return '';
  return count === 1
    ? translate(' 1 file could not be read and is listed inside.')
    : translate(' {count} files could not be read and are listed inside.', { count });
}
