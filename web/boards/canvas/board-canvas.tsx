/*
 * Puts three canvases on the page and hands them, with the board store, to a stage that lives
 * outside React's rendering. The stage is made in an effect and gets the current tool, images and
 * callbacks again after each render through setOptions. It reports the section in view through
 * onSection, which marks a button in Sections. The zoom bar and the section buttons steer it
 * through a shared ref, which is null before the stage is made and after it is stopped.
 */
import { Minus, Plus } from 'lucide-react';
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { boardRights } from '#shared/boards/rights.ts';
import { frameSections } from '#shared/boards/sections.ts';
import { NO_INSETS } from '#shared/boards/view.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { BoardTool } from '../board-tool.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-canvas.module.css';
import { createStage, type Stage } from './stage.ts';
import type { TvControl } from './tv-view.ts';
import { useBoardImages } from './use-board-images.ts';
import { useIsDark } from './use-is-dark.ts';

type Props = {
  store: BoardStore;
  boardKey: string;
  tool: BoardTool;
  /** The item whose text is being written. */
  editingId?: string | null;
  /** An item is to be written on. */
  onEditNote?: (id: string) => void;
  /** A note or a text was put on the page. */
  onPlaced?: (kind: 'note' | 'text', pointerType: string) => void;
  /** On a screen on a wall, which nobody touches. */
  tvControl?: TvControl;
};

const nothing = () => {};

/** One page of a board: to look at, to move about on, to draw on. */
export function BoardCanvas({
  store,
  boardKey,
  tool,
  editingId = null,
  onEditNote,
  onPlaced = nothing,
  tvControl,
}: Props) {
  const element = useRef<HTMLDivElement>(null);
  const itemsCanvas = useRef<HTMLCanvasElement>(null);
  const othersCanvas = useRef<HTMLCanvasElement>(null);
  const ownCanvas = useRef<HTMLCanvasElement>(null);
  // A ref and not state, as nothing that is drawn here depends on it. Handlers read it at the
  // moment of the click.
  const stage = useRef<Stage>(null);
  const [section, setSection] = useState<string | null>(null);
  const isDark = useIsDark();
  const { canEdit, canNotes } = useRights(store);
  const following = useBoardState(store, (state) => state.following);
  const items = useBoardState(store, (state) => state.items);
  const pageId = useBoardState(store, (state) => state.pageId);
  // Deleted items stay in the store with a flag, so they are filtered out here. The memo keeps the
  // same array between renders, so the sections are not worked out again each time.
  const pageItems = useMemo(
    () => [...items.values()].filter((item) => !item.deleted && item.pageId === pageId),
    [items, pageId],
  );
  const images = useBoardImages(pageItems, boardKey);
  const options = { tool, editingId, isDark, images, onEditNote, onPlaced };
  // Lets the effect that makes the stage read the current options without depending on them. As
  // dependencies they would tear the stage down at each change of tool.
  const latest = useRef(options);
  // Has no dependency list, so it runs after each render. Layout effects come before ordinary
  // ones: on the first render there is no stage yet, and createStage below then starts with these
  // options.
  useLayoutEffect(() => {
    latest.current = options;
    stage.current?.setOptions(options);
  });

  useEffect(() => {
    const board = element.current;
    const [items, others, own] = [itemsCanvas.current, othersCanvas.current, ownCanvas.current];
    if (!board || !items || !others || !own) return undefined;
    const parts = {
      store,
      element: board,
      canvases: { items, others, own },
      // A function, so the bars are measured when the stage asks and not once at the start.
      insets: () => insetsOver(board),
      onSection: setSection,
      tvControl,
    };
    const made = createStage(parts, latest.current);
    stage.current = made;
    return () => {
      // Emptied before the stop, so no button can reach a stage that has ended. This also runs
      // when tvControl changes, so the parent should pass the same object from render to render.
      stage.current = null;
      made.stop();
    };
  }, [store, tvControl]);

  // Someone who may only add notes is not locked out; it takes the lack of both rights.
  const isLocked = !canEdit && !canNotes;
  return (
    <>
      <div
        ref={element}
        className={classes(
          'board-stage',
          style.stage,
          tool.kind === 'select' && 'is-select',
          tool.kind === 'pan' && 'is-pan',
          isLocked && 'is-locked',
        )}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- keys work here, as in every drawing program
        tabIndex={-1}
        role="application"
        aria-label={translate('Board')}
        data-items-count={pageItems.length}
        data-following={following ?? undefined}
      >
        <canvas ref={itemsCanvas} className={style.items} />
        <canvas ref={othersCanvas} />
        <canvas ref={ownCanvas} />
      </div>
      {!tvControl && (
        <>
          <ZoomBar store={store} stage={stage} />
          <Sections items={pageItems} stage={stage} chosen={section} />
        </>
      )}
    </>
  );
}

const useRights = (store: BoardStore) => {
  const board = useBoardState(store, (state) => state.board);
  const me = useBoardState(store, (state) => state.me);
  return boardRights({ board, me });
};

type StageRef = { readonly current: Stage | null };

/**
 * The two steps undo each other: 1.25 times 1 / 1.25 is 1, so one click in and one out lead back
 * to the same zoom. A z of 0.667 reads 67%.
 */
function ZoomBar({ store, stage }: { store: BoardStore; stage: StageRef }) {
  const percent = useBoardState(store, ({ viewport }) => Math.round(viewport.z * 100));
  return (
    <div className={style.zoom} data-board-chrome>
      <IconButton
        label={translate('Zoom out')}
        size="sm"
        icon={<Minus />}
        onClick={() => stage.current?.zoomBy(1 / 1.25)}
      />
      <button type="button" title={translate('Fit the page')} onClick={() => stage.current?.fit()}>
        {percent}%
      </button>
      <IconButton
        label={translate('Zoom in')}
        size="sm"
        icon={<Plus />}
        onClick={() => stage.current?.zoomBy(1.25)}
      />
    </div>
  );
}

/** On a phone one looks at a page part by part. */
function Sections({
  items,
  stage,
  chosen,
}: {
  items: Parameters<typeof frameSections>[0];
  stage: StageRef;
  chosen: string | null;
}) {
  const sections = useMemo(() => frameSections(items), [items]);
  return (
    <div
      className={style.sections}
      role="group"
      aria-label={translate('Sections of this page')}
      data-board-chrome
    >
      <button type="button" onClick={() => stage.current?.fit()}>
        {translate('Fit')}
      </button>
      {sections.map((section) => (
        <button
          key={section.id}
          type="button"
          aria-pressed={section.id === chosen}
          ref={(button) => {
            // This function is new on each render, so React calls it each time and the chosen
            // button is brought into view. With 'nearest' nothing moves if it is already visible.
            // React passes null when it lets go of a button.
            if (section.id === chosen) button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
          }}
          onClick={() => stage.current?.fit(section)}
        >
          {section.label}
        </button>
      ))}
    </div>
  );
}

/** How much of the board's top and bottom the bars over it take. */
function insetsOver(board: HTMLElement) {
  // Bars are measured in window coordinates, so their edges are taken relative to the board's.
  // With a board from 0 to 800, a bar from 10 to 50 gives a top inset of 50, and one from 740 to
  // 780 a bottom inset of 60.
  const whole = board.getBoundingClientRect();
  const middle = whole.top + whole.height / 2;
  // A copy, as the shared NO_INSETS must not change.
  const insets = { ...NO_INSETS };
  // Searches from the parent, because the bars are siblings of the board's element and not inside
  // it.
  for (const bar of board.parentElement?.querySelectorAll('[data-board-chrome]') ?? []) {
    const { top, bottom, width } = bar.getBoundingClientRect();
    // A bar that is not displayed measures zero all round, which says nothing about its place.
    if (width === 0) continue;
    // The bar that reaches furthest in decides. One that crosses the middle counts for neither
    // side, as it would take away half the board or more.
    if (bottom < middle) insets.top = Math.max(insets.top, bottom - whole.top);
    else if (top > middle) insets.bottom = Math.max(insets.bottom, whole.bottom - top);
  }
  return insets;
}
