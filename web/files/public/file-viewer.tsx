/** Files over the whole window, one at a time: pictures, pages, films. It is fetched when it is first needed. */
import { onDemand } from '#web/foundation/on-demand.tsx';
import type { FileViewerProps } from '../viewer/viewer.tsx';

export type { FileViewerProps } from '../viewer/viewer.tsx';

const load = () => import('../viewer/viewer.tsx');

export const FileViewer = onDemand<FileViewerProps>(async () => (await load()).Viewer);

/** For whoever points at a document: what draws its pages then comes while they press. */
export function preparePages(): void {
  Promise.all([load(), import('./pages/pdf-view.tsx')]).catch(() => {});
}

/** For whoever shows pictures: the first press then finds the viewer there. Returns what calls it off. */
export function prepareViewer(): () => void {
  const timer = setTimeout(() => {
    // Without a connection it is fetched at the press, and tells then.
    load().catch(() => {});
  }, 1000);
  return () => clearTimeout(timer);
}
