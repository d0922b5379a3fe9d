/*
 * Shows customers a list of files to download, found by the key in the page's address. While
 * loading it draws placeholder rows, and a failure shows a notice. An answer with an empty list
 * counts as an expired link, not as an error. File names stand in `bdi`, so that a name written
 * from right to left does not upset the line around it.
 */
import { Download } from 'lucide-react';
import { useParams } from 'react-router';
import { formatDate, formatFileSize } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { emailFileUrl, useEmailFiles } from '../queries.ts';
import style from './email-files-page.module.css';

/** Where customers find the files that were too large for their e-mail. */
export function EmailFilesPage() {
  // The route's type allows a missing key; the default keeps it a string for the query and the
  // links.
  const { key = '' } = useParams();
  const { data, error } = useEmailFiles(key);
  // The sender is known once the data is here, so the title stays “Files” while loading and after
  // a failure.
  const title = data ? translate('Files from {name}', { name: data.from }) : translate('Files');
  return (
    <AuthCard title={title} forCustomers>
      <ErrorNotice error={error} />
      {!data && !error && <SkeletonRows />}
      {data?.files.length === 0 && (
        <p>{translate('This link has expired. Answer the email to ask for the files again.')}</p>
      )}
      {data && data.files.length > 0 && (
        <>
          <p>{translate('You can download them until {date}.', { date: formatDate(data.expiresAt) })}</p>
          <ul className={classes(panel.rows, style.files)}>
            {data.files.map(({ id, name, size }) => (
              <li key={id}>
                <a className={panel.row} href={emailFileUrl(key, id)} download={name}>
                  <span className={panel.text}>
                    <bdi>{name}</bdi>
                    <small>{formatFileSize(size)}</small>
                  </span>
                  <Download />
                </a>
              </li>
            ))}
          </ul>
        </>
      )}
    </AuthCard>
  );
}
