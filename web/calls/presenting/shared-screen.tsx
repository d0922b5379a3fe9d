/*
 * Shows the shared screen of one person, with a card in its place until pictures really arrive.
 * The person's screen id from the call store decides whether a video element exists at all; that
 * element is attached through the calls store and then followed for frames. Frames switch the card
 * off, and a stall brings it back while the video stays mounted underneath.
 */
import { useEffect, useRef, useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { useCallStore } from '#web/foundation/call-state.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import style from './shared-screen.module.css';

export const SCREEN_STALL_MS = 3500;

/** Stands in as long as there is nothing to see. */
export function ReadyCard({ title = translate('Ready to present') }: { title?: string }) {
  return (
    <section role="status" aria-label={title} className={style.ready}>
      <img src="/brand/varno-logo-light.svg" alt="" />
      <h3>{title}</h3>
      <p>{inEnglish('Halvo Varno')}</p>
    </section>
  );
}

/** The screen of whoever presents. */
export function RemoteScreenVideo({ identity }: { identity: string }) {
  const { people } = useCallStore();
  const sid = people.find((person) => person.identity === identity)?.screenSid ?? null;
  // The effect in `ShownScreen` depends on the identity alone. The key makes a new share by the
  // same person mount afresh, attached anew and with the card first.
  return sid ? <ShownScreen key={sid} identity={identity} /> : <ReadyCard />;
}

function ShownScreen({ identity }: { identity: string }) {
  const ref = useRef<HTMLVideoElement>(null);
  const [isShowing, setShowing] = useState(false);
  useEffect(() => {
    const video = ref.current;
    if (!video) return undefined;
    const detach = calls.attachScreen(identity, video);
    const stopFollowing = followFrames(video, setShowing);
    return () => {
      stopFollowing();
      detach();
    };
  }, [identity]);
  return (
    <>
      <video
        ref={ref}
        autoPlay
        playsInline
        muted
        className={classes(style.screen, isShowing && style.shown)}
      />
      {!isShowing && <ReadyCard />}
    </>
  );
}

/** Tells whether pictures come. */
function followFrames(video: HTMLVideoElement, onShowing: (isShowing: boolean) => void): () => void {
  // The width is 0 until the video knows its picture size, so an event before that does not count
  // as showing.
  const seen = () => video.videoWidth > 0 && onShowing(true);
  const events = ['resize', 'playing'] as const;
  for (const event of events) video.addEventListener(event, seen);
  let lastFrame = Date.now();
  let frame = 0;
  const next = () => {
    frame = video.requestVideoFrameCallback(() => {
      lastFrame = Date.now();
      seen();
      // A frame callback fires only once, so each one asks for the next. `frame` then holds the
      // latest handle, which is the one to cancel at the end.
      next();
    });
  };
  // Not every browser does.
  const tellsFrames = typeof (video as Partial<typeof video>).requestVideoFrameCallback === 'function';
  if (tellsFrames) next();
  else video.addEventListener('timeupdate', seen);
  const timer = setInterval(() => {
    // Checked once a second: with the last frame at 0 ms, the check near 4000 ms is the first
    // beyond 3500. Without frame callbacks there is no such measure, and the picture stays shown.
    if (tellsFrames && Date.now() - lastFrame > SCREEN_STALL_MS) onShowing(false);
  }, 1000);
  return () => {
    clearInterval(timer);
    for (const event of [...events, 'timeupdate'] as const) video.removeEventListener(event, seen);
    if (tellsFrames) video.cancelVideoFrameCallback(frame);
  };
}
