/*
 * Keeps what a second screen shows and draws it. `hear` folds the presenter's messages one by one
 * into the shown state, and `startAnew` goes back to the beginning for another file. `ShownSlides`
 * hands the result to `AudienceView` once there is a document.
 */
import { useEffect, useRef, useState } from 'react';
import {
  initialPresentationState,
  type PresentationMessage,
  type PresentationState,
  presentationFollower,
} from '#shared/vocabulary/presentation-model.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { translate } from '#web/foundation/words.ts';
import { AudienceView } from '../audience-view.tsx';
import { type Laser, laserOf } from '../laser.ts';
import style from './screens.module.css';

type Shown = { state: PresentationState; laser: Laser | null; isOver: boolean };

const AT_FIRST: Shown = { state: initialPresentationState, laser: null, isOver: false };

/** What a second screen shows, as the presenter's messages tell it. */
export function useShownSlides() {
  const [shown, setShown] = useState(AT_FIRST);
  // A ref, so that `startAnew` can put in a new follower while `hear` stays the same function.
  const apply = useRef(presentationFollower());
  // Made once, so both functions keep their identity. The slide window has `hear` among the
  // dependencies of its effect; a new one on each render would close and reopen its channel.
  const [take] = useState(() => ({
    hear: (message: PresentationMessage) =>
      setShown((old) => {
        // Slide and laser stay as they were; the page decides what to show once `isOver` is set.
        if (message.t === 'ended') return { ...old, isOver: true };
        if (message.t !== 'laser') return { ...old, state: apply.current(old.state, message) };
        return { ...old, laser: laserOf(message) };
      }),
    startAnew: () => {
      apply.current = presentationFollower();
      setShown(AT_FIRST);
    },
  }));
  return { ...shown, ...take };
}

type ShownSlidesProps = { doc: PdfPages | null; fullscreenButton?: boolean } & Pick<Shown, 'state' | 'laser'>;

/** Black until the slides are open. */
export function ShownSlides({ doc, ...shown }: ShownSlidesProps) {
  const title = translate('Live presentation');
  useEffect(() => {
    document.title = title;
  }, [title]);
  if (!doc) return <main aria-label={title} aria-busy="true" className={style.black} />;
  return (
    <div className={style.black}>
      <AudienceView doc={doc} title={title} {...shown} />
    </div>
  );
}
