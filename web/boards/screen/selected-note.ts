import type { BoardStoreState } from '../store/state.ts';

/** The id of the one selected item, when that is a note on the page. */
export function selectedNote({ selection, items, pageId }: BoardStoreState): string | null {
  const [id = ''] = selection.size === 1 ? selection : [];
  const item = items.get(id);
  return item?.kind === 'note' && !item.deleted && item.pageId === pageId ? id : null;
}
