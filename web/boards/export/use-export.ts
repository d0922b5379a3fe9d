/*
 * One mutation serves both exports: the kind given to `save` picks the renderer and doubles as the
 * file extension, and `saving` holds that kind while it runs, so a caller can tell which export is
 * busy.
 */
import { useMutation } from '@tanstack/react-query';
import { exportFileStem } from '#shared/boards/export/page-picture.ts';
import { saveBlob } from '#web/files/public/save-blob.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import type { BoardStore } from '../store/board-store.ts';
import { renderBoardPdf, renderPagePng } from './export-board.ts';

/** Saves the page that is shown as a picture, or the whole board as a PDF. */
export function useExport(store: BoardStore) {
  const exporting = useMutation({
    mutationFn: async (kind: 'png' | 'pdf') => {
      const { board, pageId, pages } = store.getState();
      // Before a page is chosen, the first one is taken.
      const page = pageId ?? pages[0]?.id ?? '';
      const blob = await (kind === 'png' ? renderPagePng(store, page) : renderBoardPdf(store));
      await saveBlob(blob, `${exportFileStem(board?.title ?? '')}.${kind}`);
    },
    onError: useFailureToast(),
  });
  return { save: exporting.mutate, saving: exporting.isPending ? exporting.variables : undefined };
}
