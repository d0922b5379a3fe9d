/*
 * Lays a board out for a television: the canvas, a banner without buttons, the view options and a
 * hidden line of text for screen readers. The canvas and the options share one control, through
 * which remote keys and menu items reach the view. Title and page numbers come from the store.
 */
import { useState } from 'react';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { DEFAULT_TOOL } from '../board-tool.ts';
import { BoardCanvas } from '../canvas/board-canvas.tsx';
import { createTvControl } from '../canvas/tv-view.ts';
import { FinishedBanner } from '../ending/finished-banner.tsx';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './tv.module.css';
import { TvViewOptions } from './tv-view-options.tsx';

type Props = { store: BoardStore; boardKey: string; boardId: string };

const LOOKING = { ...DEFAULT_TOOL, kind: 'pan' } as const;

/** A board over the whole screen, with nothing around it. */
export function TvBoard({ store, boardKey, boardId }: Props) {
  // React calls the function itself on the first render, so later renders keep the same control.
  const [control] = useState(createTvControl);
  const title = useBoardState(store, ({ board }) => board?.title);
  // The second of three pages gives 2. A page missing from the list gives 0, which leaves the page
  // count unsaid.
  const place = useBoardState(store, ({ pages, pageId }) => pages.findIndex(({ id }) => id === pageId) + 1);
  const total = useBoardState(store, ({ pages }) => pages.length);
  return (
    <section className={style.screen}>
      <BoardCanvas store={store} boardKey={boardKey} tool={LOOKING} tvControl={control} />
      <div className={style.banner}>
        <FinishedBanner store={store} boardId={boardId} withButtons={false} />
      </div>
      <TvViewOptions store={store} control={control} />
      <p className={text.hidden} aria-live="polite">
        {title} {total > 1 && place > 0 && translate('Page {n} of {m}', { n: place, m: total })}
      </p>
    </section>
  );
}
