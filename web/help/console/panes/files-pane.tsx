/*
 * Draws the files of a visit as tiles, page by page, with a button for older ones. Each tile takes
 * one of two forms: a shown file has its name, facts and perhaps a download link, while a hidden
 * one keeps its kind sign, gains a lock and gives only the facts.
 */
import { Lock } from 'lucide-react';
import type { VisitFile } from '#shared/records/support-visits.ts';
import { FileSign } from '#web/files/public/file-sign.tsx';
import { queryString } from '#web/foundation/api.ts';
import { formatSize } from '#web/foundation/format.ts';
import panel from '#web/foundation/look/panel.module.css';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { translate } from '#web/foundation/words.ts';
import { ShownToSupportTag } from '../../public/shown-tag.tsx';
import { useVisitFiles } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';
import { HiddenItem } from './hidden-item.tsx';
import { joined, ShowOlder, timeSeen, VisitPaneHead, VisitQueryView } from './pane-parts.tsx';
import { filePlaces } from './pane-words.ts';
import style from './panes.module.css';

export function VisitFilesPane({ scope }: { scope: VisitScope }) {
  const files = useVisitFiles(scope);
  return (
    <>
      <VisitPaneHead title={translate('Files')} />
      <VisitQueryView query={files}>
        {({ pages }) => {
          // Emptiness is judged over all loaded pages together, not page by page.
          const all = pages.flatMap(({ data }) => data);
          if (all.length === 0) return <EmptyState title={translate('No files here')} />;
          return (
            <>
              <ul aria-label={translate('Files')} className={style.files}>
                {all.map((file) => (
                  <li key={file.id} className={panel.panel}>
                    <FileTile file={file} scope={scope} />
                  </li>
                ))}
              </ul>
              <ShowOlder query={files} />
            </>
          );
        }}
      </VisitQueryView>
    </>
  );
}

/**
 * Of the scope only the organization's id is used, as a query parameter of the download address.
 */
function FileTile({ file, scope: { organizationId } }: { file: VisitFile; scope: VisitScope }) {
  // Without a contentUrl the tile simply has no download link. If only the name is absent, the
  // link's download attribute is set without one and the browser picks the file name.
  const { id, kind, hidden, byFirstName, at, size, where, fileName, contentUrl } = file;
  // Shared by both forms, so the file name must stay out of this list: whatever is added here also
  // appears for hidden files.
  const facts = [
    byFirstName ?? translate('Someone'),
    timeSeen(at),
    formatSize(size),
    translate(filePlaces[where]),
  ];
  return (
    <>
      <span className={style.sign}>
        <FileSign kind={kind} />
        {hidden && <Lock />}
      </span>
      {hidden ? (
        <HiddenItem id={id} kind="file" dense facts={facts} />
      ) : (
        <div className={style.file}>
          <b>
            <bdi>{fileName}</bdi>
          </b>
          <small>{joined(...facts)}</small>
          <ShownToSupportTag />
          {contentUrl && (
            <a
              href={contentUrl + queryString({ organizationId })}
              download={fileName ?? true}
              className={buttonLook({ variant: 'ghost', size: 'sm' })}
            >
              {translate('Download')}
            </a>
          )}
        </div>
      )}
    </>
  );
}
