/*
 * Shows the pages of a board as tabs, with steps to the neighbours and, for hosts, adding, moving,
 * renaming and deleting. Pages and the current page are read from the store, and each change goes
 * back to it as a single op; only the open rename field and the delete dialog are kept here. A
 * rename swaps the tab for PageName, which reports exactly one ending to `rename`.
 */
import { ArrowLeft, ArrowRight, ChevronLeft, ChevronRight, Plus, Trash2 } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { BoardOp, BoardPageInfo } from '#shared/records/boards.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './page-tabs.module.css';

/**
 * Holds twice: the input stops typing there, and `rename` cuts to it after trimming.
 */
const LONGEST_TITLE = 120;

/** The pages of the board. `isHost`: the reader may change them. None of that is undone with Ctrl+Z. */
export function PageTabs({ store, isHost }: { store: BoardStore; isHost: boolean }) {
  const pages = useBoardState(store, (state) => state.pages);
  const pageId = useBoardState(store, (state) => state.pageId);
  const [renaming, setRenaming] = useState<string | null>(null);
  const [isDeleting, setIsDeleting] = useState(false);
  // This is -1 while the current page is not in the list.
  const place = pages.findIndex(({ id }) => id === pageId);
  // With a place of -1, `place + 1` would be 0 and name the first page as the next one, hence the
  // check. Before the first page the index is negative and gives undefined by itself.
  const [before, after] = [pages[place - 1], place < 0 ? undefined : pages[place + 1]];
  // The `false` keeps the op out of undo. The result tells whether the store took the op, and
  // `add` needs it.
  const change = (op: BoardOp) => store.commit([op], false);

  const add = () => {
    // The id is made here, so that the new page can be opened at once, but only if the store took
    // the op.
    const id = crypto.randomUUID();
    if (change({ type: 'page_add', page: { id, title: '' } })) store.setPage(id);
  };
  const move = (step: -1 | 1) => {
    // The position is the index the page shall have: from place 2, a step of -1 asks for 1. The
    // buttons are off at both ends, so it stays within the list.
    if (pageId) change({ type: 'page_move', id: pageId, position: place + step });
  };
  const remove = () => {
    setIsDeleting(false);
    // The neighbour is chosen while the page is still in the list, the later one first. Without
    // any neighbour nothing is deleted, so a board keeps its last page.
    const next = after ?? before;
    if (!pageId || !next) return;
    // Leaves the page before it is deleted, so that nobody looks at a page that is gone. `pageId`
    // is still the old one here, as it belongs to this render.
    store.setPage(next.id);
    change({ type: 'page_delete', id: pageId });
  };
  const rename = (page: BoardPageInfo, typed: string | null) => {
    setRenaming(null);
    // Null keeps the old title and so sends no op. An emptied field is a title too, and the tab
    // then shows its number instead.
    const title = typed?.trim().slice(0, LONGEST_TITLE) ?? page.title;
    if (title !== page.title) change({ type: 'page_rename', id: page.id, title });
  };

  // `data-single` marks a bar that offers nothing: one page and a reader who cannot add more.
  // Undefined leaves the attribute out.
  return (
    <nav
      aria-label={translate('Pages')}
      className={style.bar}
      data-single={(pages.length < 2 && !isHost) || undefined}
      data-board-chrome
    >
      <IconButton
        size="sm"
        label={translate('Previous page')}
        icon={<ChevronLeft className="icon-flip" />}
        disabled={!before}
        onClick={() => before && store.setPage(before.id)}
      />
      <div className={style.tabs}>
        {pages.map((page, index) =>
          page.id === renaming ? (
            <PageName key={page.id} title={page.title} onDone={(typed) => rename(page, typed)} />
          ) : (
            <button
              key={page.id}
              type="button"
              title={page.title}
              aria-current={page.id === pageId ? 'page' : undefined}
              ref={(tab) => {
                // This function is new on each render, so React calls it again each time and the
                // current tab stays in sight. On the way out it gets null.
                if (page.id === pageId) tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
              }}
              onClick={() => store.setPage(page.id)}
              onDoubleClick={() => isHost && setRenaming(page.id)}
              onKeyDown={({ key }) => isHost && key === 'F2' && setRenaming(page.id)}
            >
              {page.title.trim() || translate('Page {n}', { n: index + 1 })}
            </button>
          ),
        )}
      </div>
      <IconButton
        size="sm"
        label={translate('Next page')}
        icon={<ChevronRight className="icon-flip" />}
        disabled={!after}
        onClick={() => after && store.setPage(after.id)}
      />
      {isHost && (
        <>
          <hr />
          <IconButton size="sm" label={translate('Add a page')} icon={<Plus />} onClick={add} />
          <IconButton
            size="sm"
            label={translate('Move page earlier')}
            icon={<ArrowLeft className="icon-flip" />}
            disabled={!before}
            onClick={() => move(-1)}
          />
          <IconButton
            size="sm"
            label={translate('Move page later')}
            icon={<ArrowRight className="icon-flip" />}
            disabled={!after}
            onClick={() => move(1)}
          />
          <IconButton
            size="sm"
            label={translate('Delete page')}
            icon={<Trash2 />}
            disabled={pages.length < 2}
            onClick={() => setIsDeleting(true)}
          />
        </>
      )}
      <ConfirmDialog
        open={isDeleting}
        danger
        title={translate('Delete this page and everything on it?')}
        text={translate('This cannot be undone.')}
        confirmLabel={translate('Delete page')}
        onConfirm={remove}
        onCancel={() => setIsDeleting(false)}
      />
    </nav>
  );
}

/** `onDone` gets null when the old name stays. */
function PageName({ title, onDone }: { title: string; onDone: (typed: string | null) => void }) {
  const ref = useRef<HTMLInputElement>(null);
  // Enter and Escape take the input away, and a blur may follow. Without this, a name given up
  // with Escape could be saved by that blur.
  const isOver = useRef(false);
  useEffect(() => ref.current?.select(), []);
  const end = (typed: string | null) => {
    if (!isOver.current) onDone(typed);
    isOver.current = true;
  };
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // Letters typed in a name must not reach shortcuts that listen further up.
    event.stopPropagation();
    // An Enter that only confirms a composed character does not end the name.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') end(event.currentTarget.value);
    else if (event.key === 'Escape') end(null);
  };
  return (
    <input
      ref={ref}
      aria-label={translate('Page name')}
      maxLength={LONGEST_TITLE}
      defaultValue={title}
      onKeyDown={press}
      onBlur={({ target }) => end(target.value)}
    />
  );
}
