/*
 * Shows a document by way of a PDF copy that is asked for by the file's id. The query's answer
 * leads to one of four views: the pages once the copy is ready, a loading line while there is no
 * error, and after an error either the file's own picture or a message with a download link.
 */
import { useQuery } from '@tanstack/react-query';
import { FileWarning } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { ApiError } from '#web/foundation/api.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { FileDownloadLink } from '../public/file-download-link.tsx';
import { pdfCopyQuery, pdfCopyUrl } from '../queries.ts';
import { PdfSlide } from './pdf-slide.tsx';
import style from './viewer.module.css';
import { ViewerPicture } from './viewer-picture.tsx';

type VavadoPreviewProps = { file: FileInfo; onZoom: (zoomed: boolean) => void };

/** A document or a scan as the pages that the server makes of it. */
export function VavadoPreview({ file, onZoom }: VavadoPreviewProps) {
  const { data, error } = useQuery(pdfCopyQuery(file.id));
  // Tested before the error: a query keeps its last data when a later fetch fails, so pages on the
  // screen stay there.
  if (data?.status === 'ready') {
    return <PdfSlide address={pdfCopyUrl(file)} name={file.name} onZoom={onZoom} />;
  }
  // Holds both before the first answer and while the answer has another status than `ready`.
  if (!error) {
    return (
      <div className={style.message}>
        <Loading label={translate('Getting {name} ready to show…', { name: file.name })} />
      </div>
    );
  }
  // Guests see the first page of a scan: they may not ask for all of them.
  if (file.viewable) return <ViewerPicture file={file} isHere isZoomed={false} />;
  // An `ApiError` has words of its own to show; other errors get the general sentence. With a
  // native host the download link is left out.
  return (
    <div role="alert" className={style.message}>
      <FileWarning />
      <p>
        {error instanceof ApiError
          ? error.message
          : translate('This file could not be opened. Download it instead.')}
      </p>
      {!nativeHost && (
        <FileDownloadLink file={file} className={buttonLook({ variant: 'secondary' })}>
          {translate('Download')}
        </FileDownloadLink>
      )}
    </div>
  );
}
