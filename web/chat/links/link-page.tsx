/*
 * Shows the page behind a temporary link, from the key in the address to the file's state or its
 * download button. LinkPage loads the link with publicLinkQuery, and LinkedFile chooses what to
 * say about it. While the file is arriving the query asks again every 3 seconds, so the page moves
 * on to the download without a reload.
 */
import { useQuery } from '@tanstack/react-query';
import { Download } from 'lucide-react';
import { useParams } from 'react-router';
import type { PublicLink } from '#shared/records/files.ts';
import { formatFileSize } from '#web/foundation/format.ts';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { percent, useTimeLeft } from './link-state.ts';
import { downloadUrl, publicLinkQuery } from './queries.ts';

/** Where a temporary link leads: anybody who has it can download its file. */
export function LinkPage() {
  const { key = '' } = useParams();
  const { data: link, error } = useQuery(publicLinkQuery(key));
  // The link is tested before the error, so when a later request fails the last known state stays
  // on screen.
  return (
    <AuthCard title={link?.name ?? translate('A file for you')}>
      {link ? <LinkedFile link={link} /> : error ? <ErrorNotice error={error} /> : <SkeletonRows rows={1} />}
    </AuthCard>
  );
}

function LinkedFile({ link }: { link: PublicLink }) {
  const { state, size, received, expiresAt } = link;
  // Called before the early returns, though only the last case uses it, because hooks must run in
  // the same order at every render.
  const time = useTimeLeft(expiresAt);
  if (state === 'expired') return <p>{translate('This link has expired. The file was deleted.')}</p>;
  if (state === 'failed') return <p>{translate('This upload stopped.')}</p>;
  if (state === 'arriving') {
    return <p role="status">{translate('Uploading… {n}%', { n: percent(received, size) })}</p>;
  }
  // Any state not caught above ends here and gets a download button, so a new state needs its own
  // return before this.
  return (
    <>
      <p>
        {translate('{size} · Expires in {time}', { size: formatFileSize(size), time })}
        <br />
        {translate('Not checked for viruses')}
      </p>
      <a href={downloadUrl(link)} rel="noreferrer" className={buttonLook({ size: 'lg', block: true })}>
        <Download />
        {translate('Download')}
      </a>
    </>
  );
}
