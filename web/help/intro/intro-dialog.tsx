/*
 * Shows the tour as a modal, one card at a time. A single index holds the state: null is closed, a
 * number is the card in view. It is set to 0 by the first visit or by a request through
 * show-intro, and moved by the buttons and by swipes. Closing sets it back to null and, for a
 * newcomer, records that the tour was seen.
 */
import { type TouchEvent, useEffect, useId, useRef, useState } from 'react';
import type { TutorialVideo } from '#shared/records/help.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { VideoCard } from '../material/video-card.tsx';
import { markIntroSeen, useIntro, useTutorials } from '../queries.ts';
import style from './intro.module.css';
import { introCards, introVideoFor, stepWithin } from './intro-cards.ts';
import { openIntroWith } from './show-intro.ts';

/** Guests see only the channels that they were invited to: the tour shows them nothing that they have. */
export const IntroLauncher = () => (useIsGuest() ? null : <IntroDialog />);

/** A finger that moves less has not swiped. */
const SWIPE = 40;

/** The tour of the app. It opens by itself for whoever has never closed it. */
export function IntroDialog() {
  const { data: intro } = useIntro();
  const [index, setIndex] = useState<number | null>(null);
  // Lets the tour open by itself only once per mount, even if isNew turns false and then true
  // again.
  const hasOpened = useRef(false);
  // Only an explicit null counts as new. While the record is loading the value is undefined, so
  // nobody sees the tour flash up before it is known.
  const isNew = intro?.seenAt === null;
  useEffect(() => {
    if (!isNew || hasOpened.current) return;
    hasOpened.current = true;
    setIndex(0);
  }, [isNew]);
  // Hands over the opener and returns the function that withdraws it as the effect's cleanup. A
  // request made before mounting opens the tour here at once.
  useEffect(() => openIntroWith(() => setIndex(0)), []);
  const isOpen = index !== null;
  // The tutorials are asked for only once the tour is open; until they arrive the cards show
  // icons.
  const { data: tutorials } = useTutorials({ enabled: isOpen });
  const titleId = useId();
  const touched = useRef(0);

  // The first card's index is 0, which is falsy, so being open is tested against null. All hooks
  // stand above this early return, as React needs the same ones on each render.
  const card = introCards[index ?? 0];
  if (!isOpen || !card) return null;
  const total = introCards.length;
  const isLast = index === total - 1;
  const go = (step: number) => setIndex(stepWithin(index, step, total));
  const close = () => {
    setIndex(null);
    // When it does not arrive the tour opens once more, at the next start.
    if (isNew) markIntroSeen().catch(() => {});
  };
  const swipe = ({ changedTouches }: TouchEvent) => {
    // A finger going from 200 to 150 moved -50, which is past the threshold and leftward, so the
    // next card comes. Exactly 40 either way does nothing.
    const moved = (changedTouches[0]?.clientX ?? 0) - touched.current;
    if (Math.abs(moved) > SWIPE) go(moved < 0 ? 1 : -1);
  };
  return (
    <Modal open onDismiss={close} lightly labelledBy={titleId} className={style.intro}>
      <span id={titleId} className={text.hidden}>
        {translate('Welcome to Halvo Varno')}
      </span>
      <div
        className={style.card}
        onTouchStart={({ touches }) => {
          touched.current = touches[0]?.clientX ?? 0;
        }}
        onTouchEnd={swipe}
      >
        <header>
          <span>{translate('{n} of {total}', { n: index + 1, total })}</span>
          {!isLast && (
            <Button variant="secondary" size="sm" onClick={close}>
              {translate('Skip')}
            </Button>
          )}
        </header>
        <IntroPicture key={card.id} card={card} index={index} video={introVideoFor(card, tutorials)} />
        <div className={style.words} aria-live="polite">
          <h2>{translate(card.title)}</h2>
          <p>{translate(card.line)}</p>
        </div>
        <div className={style.dots} aria-hidden="true">
          {introCards.map(({ id }) => (
            <i key={id} className={classes(id === card.id && style.current)} />
          ))}
        </div>
        <footer>
          {index > 0 && (
            <Button variant="secondary" onClick={() => go(-1)}>
              {translate('Back')}
            </Button>
          )}
          {/* One button all the way: it keeps the focus while its words change. */}
          <Button autoFocus onClick={isLast ? close : () => go(1)}>
            {isLast ? translate('Done|button') : translate('Next')}
          </Button>
        </footer>
      </div>
    </Modal>
  );
}

type IntroPictureProps = {
  card: (typeof introCards)[number];
  index: number;
  video: TutorialVideo | undefined;
};

/**
 * Picks between a playable film, a still poster and the card's icon. The caller keys it by card,
 * so a failed poster on one card does not hide the next one's.
 */
function IntroPicture({ card: { Icon }, index, video }: IntroPictureProps) {
  const [hasFailed, setFailed] = useState(false);
  // Only the first card plays in place; the later ones show the poster as a picture.
  if (video && index === 0) {
    return (
      <div className={style.film}>
        <VideoCard video={video} />
      </div>
    );
  }
  if (video && !hasFailed) {
    return <img className={style.picture} src={video.poster} alt="" onError={() => setFailed(true)} />;
  }
  return (
    <span className={style.picture} aria-hidden="true">
      <Icon />
    </span>
  );
}
