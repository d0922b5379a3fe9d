/*
 * Draws the presenter's slide and passes what the pointer and the wheel do on it to the session.
 * Slide number, marks, blackness and view are read from the session's store, so a change made
 * elsewhere shows here as well. In the other direction, `inkPlaceOf` turns drawing, zooming and
 * swiping into calls on the session.
 */
import { Minimize } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { SlideMark } from '#shared/rules/marks.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { type SlideInkPlace, type SlideInkTool, useSlideInk } from '#web/files/public/slides/slide-ink.ts';
import { SlideView, usePage } from '#web/files/public/slides/slide-view.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import { slideLabel } from '../presenting/slide-label.ts';
import style from './stage.module.css';
import { zoomByWheel } from './wheel-zoom.ts';

export type PresenterInk = { tool: SlideInkTool; color: string };

type StageProps = { session: PresenterSession; doc: PdfPages; ink: PresenterInk };

/**
 * One shared list, so a slide without marks gives the same array each time.
 */
const NO_MARKS: readonly SlideMark[] = [];

/**
 * Connects the ink to the session. The functions read the store when they are called, because the
 * object is made once and outlives many slides.
 */
const inkPlaceOf = ({ store, present, lookAt, goToSlide }: PresenterSession): SlideInkPlace => ({
  // Only `lasting` news is sent with `passing: false`; any other kind counts as passing.
  tell: (message, news) => present(message, { passing: news !== 'lasting' }),
  marksOn: (slide) => store.get().state.marks[slide] ?? NO_MARKS,
  // Nobody takes a mark of more than 4000.
  longestStroke: 3990,
  digits: 2,
  showsLaser: true,
  keepsLostShapes: true,
  onZoom: lookAt,
  // Counts from the slide that is current at the moment of the swipe: on slide 4, a step of -1
  // asks for slide 3.
  onSwipe: (step) => goToSlide(store.get().state.slide + step),
});

/** The slide as everybody sees it, on which the presenter points, draws, and looks closer. */
export function Stage({ session, doc, ink }: StageProps) {
  const slide = useStorePart(session.store, ({ state }) => state.slide);
  const marks = useStorePart(session.store, ({ state }) => state.marks[state.slide]);
  const black = useStorePart(session.store, ({ state }) => state.black);
  const view = useStorePart(session.store, ({ state }) => state.view);
  const page = usePage(doc, slide) ?? null;
  const stage = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  // Built on the first render and kept, so the ink has the same place throughout.
  const [place] = useState(() => inkPlaceOf(session));
  // While the screen is black the ink is null, whichever tool is chosen.
  const { inHand, handlers } = useSlideInk(place, {
    ink: black ? null : ink,
    slide,
    page,
    view: view ?? null,
    // A function, since the ref is empty until the slide has been rendered.
    frame: () => frame.current,
  });
  // Listens on the whole stage, not just the slide's frame, and hands React what `zoomByWheel`
  // returns as the cleanup. Another session gets a listener of its own.
  useEffect(() => {
    const { current } = stage;
    return current ? zoomByWheel(current, () => frame.current, session) : undefined;
  }, [session]);
  return (
    <div
      ref={stage}
      className={classes(style.stage, ink.tool !== 'laser' && !black && style.drawing)}
      {...handlers}
    >
      <SlideView
        doc={doc}
        index={slide}
        marks={marks}
        inHand={inHand}
        black={black}
        view={view}
        label={slideLabel(doc, slide)}
        frame={frame}
      />
      {view && (
        <Button
          variant="secondary"
          size="sm"
          icon={<Minimize />}
          className={style.whole}
          // Beneath it nothing is drawn.
          onPointerDown={(event) => event.stopPropagation()}
          onClick={() => session.lookAt(null, true)}
        >
          {translate('Whole slide')}
        </Button>
      )}
    </div>
  );
}
