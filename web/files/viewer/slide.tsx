/*
 * Picks what fills one place in the viewer: a picture, a PDF, a document shown through its server
 * copy, or a video. The order of the tests matters, because pictures are settled before `isHere`
 * is asked and the rest after it.
 */
import { FileText, Play } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { fileUrl } from '../public/file-addresses.ts';
import { isDocumentSlide, isPictureSlide } from '../public/file-groups.ts';
import { PdfSlide, waiting } from './pdf-slide.tsx';
import { VavadoPreview } from './vavado-preview.tsx';
import style from './viewer.module.css';
import { ViewerPicture } from './viewer-picture.tsx';

type SlideProps = {
  file: FileInfo;
  /** It is the one that people look at. The others load their pictures and nothing else. */
  isHere: boolean;
  isZoomed: boolean;
  onZoom: (zoomed: boolean) => void;
};

export function Slide({ file, isHere, isZoomed, onZoom }: SlideProps) {
  if (isPictureSlide(file)) {
    return (
      <div data-picture className={style.picture}>
        <ViewerPicture file={file} isHere={isHere} isZoomed={isZoomed} />
      </div>
    );
  }
  // From here on a neighbour gets a plain sign, so no document is fetched and no player is started
  // until somebody arrives at it.
  if (!isHere)
    return <span className={style.waiting}>{isDocumentSlide(file) ? <FileText /> : <Play />}</span>;
  if (file.kind === 'pdf') return <PdfSlide address={fileUrl(file)} name={file.name} onZoom={onZoom} />;
  if (isDocumentSlide(file)) return <VavadoPreview file={file} onZoom={onZoom} />;
  return <ViewerVideo file={file} />;
}

/**
 * Standing below `Slide` does no harm: it is read when `Slide` renders, after the whole module has
 * run.
 */
const ViewerVideo = onDemand(async () => (await import('../playing/viewer-video.tsx')).ViewerVideo, waiting);
