/*
 * Lays out the screen of somebody who follows a presentation: the slide, the chat, a heading and
 * the dock. One follower is made per mounted screen, and its following store feeds the parts,
 * which subscribe to it themselves; what they want done goes back through the follower's methods.
 * When that store says it is over, the caller is told and decides what comes next. Portrait,
 * landscape and full screen only move or hide the parts around the stage.
 */
import { ArrowLeft, Minimize } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { keepAwake } from '#web/foundation/device/keep-awake.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { SibboNotice } from '#web/meetings/public/sibbo-notice.tsx';
import { AudienceView } from '../audience-view.tsx';
import { backLabel } from '../handover.ts';
import style from './follow-screen.module.css';
import { createFollower, type Follower, type Following, type Slides } from './follower.ts';
import { MeetingChatPanel } from './meeting-chat-panel.tsx';
import { PresenterAway } from './presenter-away.tsx';
import { useVisibleViewport } from './use-visible-viewport.ts';
import { useWholeScreen } from './use-whole-screen.ts';
import { ViewerDock } from './viewer-dock.tsx';

type FollowScreenProps = {
  slides: Slides;
  /** Where a member came from. */
  back: string | undefined;
  onOver: (how: 'ended' | 'left') => void;
};

/** The slides as the presenter shows them, and what one can do meanwhile. */
export function FollowScreen({ slides, back, onOver }: FollowScreenProps) {
  const { join, doc } = slides;
  // The initialiser runs for the first render only, so a later change of join makes no new
  // follower. Another presentation needs a newly mounted screen.
  const [follower] = useState(() => createFollower(join));
  // What start returns is the way to stop, and the effect hands it on as its cleanup.
  useEffect(() => follower.start(), [follower]);
  // Nobody touches a phone on which they only look and listen.
  useEffect(keepAwake, []);
  // The screen owns the document it is given: it is destroyed on leaving, or when another takes
  // its place, so the caller must not use it afterwards.
  useEffect(() => () => doc.destroy(), [doc]);
  const over = useStorePart(follower.following, ({ over }) => over);
  // Runs again when onOver changes, so a caller that passes a new function with every render may
  // be told more than once.
  useEffect(() => {
    if (over) onOver(over);
  }, [over, onOver]);

  const root = useRef<HTMLDivElement>(null);
  const isPortrait = useVisibleViewport();
  const { isFull, isFocused, toggle } = useWholeScreen(root);
  useTopOf(root);
  // Made once and placed by layout: in the bar above in portrait, in the dock in landscape, and
  // nowhere in full screen.
  const heading = <Heading follower={follower} title={join.title} back={back} />;
  return (
    <div
      ref={root}
      // Dark in every theme, so that the slide stands out.
      data-theme="ink"
      className={classes(style.screen, isPortrait && style.portrait, isFocused && style.focused)}
    >
      {isPortrait && !isFocused && <header className={style.bar}>{heading}</header>}
      <div className={style.middle}>
        <Stage follower={follower} slides={slides} isBare={isFocused} />
        <MeetingChatPanel follower={follower} isHidden={isFocused} />
      </div>
      {isFocused ? (
        <IconButton
          label={translate('Leave full screen')}
          icon={<Minimize />}
          autoFocus
          className={style.corner}
          onClick={toggle}
        />
      ) : (
        <footer className={style.dock}>
          {!isPortrait && heading}
          <ViewerDock follower={follower} slides={slides} isFull={isFull} onFullScreen={toggle} />
        </footer>
      )}
    </div>
  );
}

/** What stands above the page leaves it less room. */
function useTopOf(root: RefObject<HTMLElement | null>): void {
  // A layout effect, so that the offset is set before the browser first paints and the screen does
  // not jump.
  useLayoutEffect(() => {
    const measure = () => {
      const { current } = root;
      // In full screen nothing stands above the element, and measuring there would replace the
      // offset the page needs afterwards.
      if (!current || current.matches(':fullscreen')) return;
      // The rectangle counts from the visible edge, so the scrolled distance is added to get the
      // place in the page: a top of 16 after scrolling by 40 gives 56px.
      const top = Math.max(0, Math.round(current.getBoundingClientRect().top + scrollY));
      document.documentElement.style.setProperty('--present-off', `${top}px`);
    };
    measure();
    addEventListener('resize', measure);
    return () => removeEventListener('resize', measure);
  }, [root]);
}

/**
 * Null means that sound is as it should be, and the heading then leaves the line out. A new kind
 * of sound without a case here fails the type check at the default.
 */
function soundNote(sound: Following['sound']): string | null {
  switch (sound) {
    case 'busy':
      return translate('Live presentations are busy right now. Please try again soon.');
    case 'stopped':
      return translate('Sound has stopped. The slides still follow.');
    case 'none':
      return translate("Sound isn't available for this presentation.");
    case 'live':
      return null;
    default:
      return sound satisfies never;
  }
}

type HeadingProps = { follower: Follower; title: string; back: string | undefined };

function Heading({ follower, title, back }: HeadingProps) {
  const navigate = useNavigate();
  const sound = useStorePart(follower.following, ({ sound }) => sound);
  // A busy or stopped sound is announced to screen readers through the status role, while "none"
  // is just there to be read.
  const note = soundNote(sound);
  return (
    <div className={style.heading}>
      {back !== undefined && (
        <IconButton
          label={backLabel(back)}
          icon={<ArrowLeft className="icon-flip" />}
          onClick={() => void navigate(back)}
        />
      )}
      <div>
        <h1 title={title} dir="auto">
          {title}
        </h1>
        {note && <p role={sound === 'none' ? undefined : 'status'}>{note}</p>}
      </div>
    </div>
  );
}

const brokenLine = (cutOff: NonNullable<Following['cutOff']>): string =>
  cutOff === 'here'
    ? translate('No connection. The slides go on once it is back.')
    : translate('Waiting for the presenter to come back.');

type StageProps = { follower: Follower; slides: Slides; isBare: boolean };

function Stage({ follower, slides: { join, doc }, isBare }: StageProps) {
  const { state, laser, sibbo, missedSince, toast, mayNowSpeak, cutOff } = useStore(follower.following);
  // Permission is worded by its reason: openMic means everybody got it, otherwise it was given to
  // this viewer.
  const news = mayNowSpeak
    ? state.openMic
      ? translate('Anyone can unmute: tap Speak to talk.')
      : translate('You can speak now')
    : null;
  // A broken line goes before everything else, then a toast, then the news about speaking. The
  // status element around it stays in place even when empty, as screen readers announce text that
  // changes inside it. In full screen it appears for a broken line only.
  const shown = cutOff ? brokenLine(cutOff) : (toast ?? news);
  return (
    <div className={style.stage}>
      <AudienceView doc={doc} state={state} laser={laser} title={join.title} fullscreenButton={false} />
      {sibbo && <SibboNotice state={sibbo} />}
      {missedSince !== null && <PresenterAway since={missedSince} onLeave={follower.leave} />}
      {(!isBare || cutOff) && (
        <div role="status" className={style.toasts}>
          {shown && <p>{shown}</p>}
        </div>
      )}
    </div>
  );
}
