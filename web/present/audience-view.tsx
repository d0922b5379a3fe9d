/*
 * Draws the presentation for those who follow it: the current slide with its marks, the laser and
 * the view, and on request a button for full screen. What is shown comes from the props; the
 * component itself only tracks whether the pointer rests and whether the button has focus.
 */
import { Maximize } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { PresentationState } from '#shared/vocabulary/presentation-model.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { SlideView } from '#web/files/public/slides/slide-view.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import style from './audience-view.module.css';
import { enterFullScreen } from './full-screen.ts';
import type { Laser } from './laser.ts';
import { useIdle } from './use-idle.ts';

type AudienceViewProps = {
  doc: PdfPages;
  state: PresentationState;
  laser: Laser | null;
  /** Also of the window. */
  title: string;
  fullscreenButton?: boolean;
};

/** What everybody who follows sees. */
export function AudienceView({ doc, state, laser, title, fullscreenButton = true }: AudienceViewProps) {
  const { slide, black, marks, view } = state;
  const region = useRef<HTMLElement>(null);
  const { isIdle, wake } = useIdle();
  // A focused button is not styled as idle, or somebody using the keyboard would lose sight of
  // where they are.
  const [hasFocus, setFocus] = useState(false);
  useEffect(() => {
    document.title = title;
    wake();
  }, [title, wake]);
  // Most presenters go on to the next one: it is read before they do.
  useEffect(() => {
    // Slides count from 0, so of ten slides the last is 9 and nothing is read after it. A failure
    // is ignored, as this slide is not on the screen yet.
    if (slide + 1 < doc.count) doc.read(slide + 1).catch(() => {});
  }, [doc, slide]);
  // A laser belongs to one slide: if it points at slide 3 while slide 4 is shown, it is left out.
  return (
    <main
      ref={region}
      aria-label={title}
      className={style.audience}
      onPointerMove={wake}
      onPointerDown={wake}
    >
      <SlideView
        doc={doc}
        index={slide}
        marks={marks[slide]}
        laser={laser?.slide === slide ? laser : null}
        black={black}
        view={view}
        label={translate('Slide {n} of {total}', { n: slide + 1, total: doc.count })}
      />
      {fullscreenButton && (
        <button
          type="button"
          className={classes(style.full, isIdle && !hasFocus && style.idle)}
          onFocus={() => {
            setFocus(true);
            wake();
          }}
          onBlur={() => setFocus(false)}
          onClick={() => {
            // A browser may refuse full screen. The view then simply stays as it is.
            if (region.current) enterFullScreen(region.current).catch(() => {});
          }}
        >
          <Maximize />
          {translate('Full screen')}
        </button>
      )}
    </main>
  );
}
