/*
 * Shows what somebody presents: a card for the presenter, who would otherwise see their own screen
 * again, and the remote video for the others. RemoteScreenVideo looks up the presenter's screen in
 * the call store and mounts one video per screen id. That video is attached through the calls
 * store, while followFrames watches whether pictures come and lets the card stand in when they do
 * not. A short tap on the stage toggles the call's controls.
 */
import { useEffect, useRef, useState } from 'react';
import type { Call } from '#shared/records/calls.ts';
import { inEnglish } from '#shared/words.ts';
import { useCallStore } from '#web/foundation/call-state.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import { toggleControls } from './controls-visibility.ts';
import type { CallTileData } from './layout.ts';
import style from './present-stage.module.css';

/** A tap is short, and stays where it began. */
const TAP = { pixels: 8, ms: 350 };
/**
 * The check runs once a second, so the card comes back roughly 3.5 to 4.5 seconds after the last
 * frame.
 */
export const SCREEN_STALL_MS = 3500;

type Presenter = Pick<CallTileData, 'identity' | 'name' | 'isLocal'>;

/** What everybody sees while somebody presents. */
export function PresentStage({ presenter }: { call: Call; presenter: Presenter }) {
  const { identity, name, isLocal: mine } = presenter;
  // A ref, because a press needs no new render.
  const pressed = useRef<{ x: number; y: number; at: number } | null>(null);
  return (
    <section className={style.presenting}>
      <div className={style.label}>
        <p role="status">
          {mine ? translate("You're presenting") : translate('{name} is presenting', { name })}
        </p>
        {mine && (
          <Button variant="secondary" size="sm" onClick={() => void calls.stopPresenting()}>
            {translate('Stop presenting')}
          </Button>
        )}
      </div>
      <div
        className={style.stage}
        onPointerDown={({ clientX: x, clientY: y, timeStamp: at }) => {
          pressed.current = { x, y, at };
        }}
        onPointerUp={({ clientX, clientY, timeStamp }) => {
          const { x = 0, y = 0, at = 0 } = pressed.current ?? {};
          // Both limits have to hold. A press of 200 ms that moved by 3 and 4 pixels has gone 5,
          // under 8, and is a tap; a hold of 400 ms is none.
          const isShort = timeStamp - at < TAP.ms && Math.hypot(clientX - x, clientY - y) < TAP.pixels;
          if (isShort) toggleControls();
        }}
      >
        {mine ? (
          <ReadyCard title={translate('You are sharing your screen')} />
        ) : (
          <RemoteScreenVideo identity={identity} />
        )}
      </div>
    </section>
  );
}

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
  // The key mounts the video anew for a new screen id, so it starts out as not showing and is
  // attached again.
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
    // Following stops before the video is detached, so that nothing sets state during the
    // detaching.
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
  // The width is 0 until the video knows the size of its picture, so playing alone does not count
  // as showing.
  const seen = () => video.videoWidth > 0 && onShowing(true);
  const events = ['resize', 'playing'] as const;
  for (const event of events) video.addEventListener(event, seen);
  let lastFrame = Date.now();
  let frame = 0;
  const next = () => {
    // The browser calls back for one frame only, so each call asks for the next. The variable
    // frame holds the latest request, the one to cancel at the end.
    frame = video.requestVideoFrameCallback(() => {
      lastFrame = Date.now();
      seen();
      next();
    });
  };
  // Not every browser does.
  const tellsFrames = typeof (video as Partial<typeof video>).requestVideoFrameCallback === 'function';
  if (tellsFrames) next();
  else video.addEventListener('timeupdate', seen);
  // Without frame callbacks lastFrame stands still from the start, so a stall is looked for only
  // where they exist.
  const timer = setInterval(() => {
    if (tellsFrames && Date.now() - lastFrame > SCREEN_STALL_MS) onShowing(false);
  }, 1000);
  return () => {
    clearInterval(timer);
    // Removing 'timeupdate' where it was not added does nothing, so one list serves both kinds of
    // browser.
    for (const event of [...events, 'timeupdate'] as const) video.removeEventListener(event, seen);
    if (tellsFrames) video.cancelVideoFrameCallback(frame);
  };
}
