/*
 * Moves the talk back and forth with two buttons and names the current slide between them. The
 * slide index lives in the session's store: a press asks the session for a neighbouring slide, and
 * the new index comes back from there to the label and the buttons.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from './presenter-session.ts';
import { slideLabel } from './slide-label.ts';
import style from './steps.module.css';

type StepsProps = { session: PresenterSession; doc: PdfPages | null };

/** From slide to slide. */
export function Steps({ session, doc }: StepsProps) {
  const slide = useStorePart(session.store, ({ state }) => state.slide);
  const previous = useRef<HTMLButtonElement>(null);
  const next = useRef<HTMLButtonElement>(null);
  // Without a document the number of slides is unknown, so both buttons are disabled.
  const isFirst = !doc || slide === 0;
  // With 10 slides this holds from index 9 on, and also for an index beyond the end.
  const isLast = !doc || slide >= doc.count - 1;
  // A button that has had its last press hands the focus to the other one.
  useLayoutEffect(() => {
    // Read in a layout effect, right after the buttons have changed, because a browser may take
    // the focus off a disabled button a little later.
    const { activeElement: used } = document;
    if (isLast && used === next.current) previous.current?.focus();
    if (isFirst && used === previous.current) next.current?.focus();
  }, [isFirst, isLast]);
  return (
    <nav className={style.steps}>
      <Button
        ref={previous}
        variant="secondary"
        size="lg"
        icon={<ChevronLeft />}
        disabled={isFirst}
        onClick={() => session.goToSlide(slide - 1)}
      >
        {translate('Previous')}
      </Button>
      <p role="status" dir="auto">
        {doc && slideLabel(doc, slide)}
      </p>
      <Button ref={next} size="lg" disabled={isLast} onClick={() => session.goToSlide(slide + 1)}>
        {translate('Next')}
        <ChevronRight />
      </Button>
    </nav>
  );
}
