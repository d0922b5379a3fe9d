/*
 * Draws a small floating window for a minimized call, with one featured person, the own camera,
 * the time and the most needed keys. Whom it features is worked out anew from the store at each
 * render. It can be dragged to a corner, which is remembered for the next time, and pressing it
 * brings the full call back. While it is mounted, it also answers the system's request for
 * picture-in-picture.
 */
import { Mic, MicOff, PhoneOff } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { CallPresenting } from '#shared/records/calls.ts';
import { type CallPerson, callMinimized, useCallStore } from '#web/foundation/call-state.ts';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useElapsedTime } from '../screen/clocks.ts';
import { callTileColours } from '../screen/colours.ts';
import { useDragToCorner } from '../screen/drag-to-corner.ts';
import { CallVideo, ScreenVideo } from '../screen/tiles.tsx';
import { calls } from '../store/calls.ts';
import style from './mini-call-window.module.css';
import { miniCorner, saveMiniCorner } from './mini-corner.ts';

/** Only where there is something to see. */
export const wantsMiniWindow = (people: readonly CallPerson[], ownCamera: boolean): boolean =>
  ownCamera ||
  people.some(({ isLocal, videoSid, screenSid }) => !isLocal && (videoSid ?? screenSid) !== null);

/** Whoever matters most right now: who presents, who speaks, who can be seen. */
function featuredPerson(
  people: readonly CallPerson[],
  presenting: CallPresenting | null,
): CallPerson | undefined {
  const others = people.filter(({ isLocal }) => !isLocal);
  // The first rule that finds somebody wins, so a person sharing a screen comes before one who
  // speaks on camera. A presenter whose screen has not arrived yet is passed over by the first
  // rule. With no video and no voice, the first of the others is taken, and undefined comes back
  // only when one is alone.
  return (
    others.find(({ identity, screenSid }) => identity === presenting?.by && screenSid !== null) ??
    others.find(({ speaking, videoSid }) => speaking && videoSid !== null) ??
    others.find(({ videoSid }) => videoSid !== null) ??
    others.find(({ speaking }) => speaking) ??
    others[0]
  );
}

const open = () => callMinimized.set(false);

export function MiniCallWindow() {
  const { call, people, micOn, cameraOn } = useCallStore();
  // The function itself is passed, so the stored corner is read on the first render only.
  const [corner, setCorner] = useState(miniCorner);
  // Saving keeps the corner for later windows, while the state moves this one.
  const place = (next: typeof corner) => {
    saveMiniCorner(next);
    setCorner(next);
  };
  // The corner and the style of the drag go on the window, the rest on the button that covers it.
  // That button's own onClick comes after the spread and acts only on a click with detail 0, as
  // the keyboard makes it, so that a pointer does not open the call twice.
  const { 'data-corner': at, style: dragged, ...drag } = useDragToCorner(corner, place, open);
  const ref = useRef<HTMLElement>(null);
  usePictureInPicture(ref);
  // Counts from the answer, or from the start while nobody has answered.
  const elapsed = useElapsedTime(call?.answeredAt ?? call?.startedAt);
  const person = featuredPerson(people, call?.presenting ?? null);
  // One's own camera is enough for wantsMiniWindow, but alone in a call there is nobody to
  // feature, and nothing is drawn.
  if (!call || !person) return null;
  const self = people.find(({ isLocal }) => isLocal);
  const name = person.name || translate('Someone');
  // Being named as presenter is not enough: until the screen has a track, the camera or the avatar
  // is shown.
  const isPresenting = call.presenting?.by === person.identity && person.screenSid !== null;
  const label = translate('Back to the video call');
  return (
    <section
      ref={ref}
      aria-label={translate('Call: {title}', { title: call.title })}
      data-theme="ink"
      data-corner={at}
      className={style.window}
      style={{ ...callTileColours(person.identity), ...dragged }}
    >
      {isPresenting ? (
        <ScreenVideo identity={person.identity} name={name} screenSid={person.screenSid} />
      ) : person.cameraOn && person.videoSid ? (
        <CallVideo tile={{ ...person, name }} />
      ) : (
        <PersonAvatar membershipId={person.identity} name={name} size={56} />
      )}
      {/* Pointers are heard by the window's own drag; this is the keyboard. */}
      <button
        type="button"
        aria-label={label}
        title={label}
        className={style.open}
        {...drag}
        onClick={({ detail }) => detail === 0 && open()}
      />
      <span aria-hidden="true" className={style.time}>
        {elapsed}
      </span>
      {cameraOn && self?.videoSid && (
        <div className={style.self}>
          <CallVideo tile={self} />
        </div>
      )}
      <div className={style.keys}>
        <IconButton
          size="sm"
          label={micOn ? translate('Mute') : translate('Unmute')}
          icon={micOn ? <Mic /> : <MicOff />}
          aria-pressed={!micOn}
          onClick={() => void calls.setMic(!micOn)}
        />
        <IconButton size="sm" label={translate('Leave call')} icon={<PhoneOff />} onClick={calls.leave} />
      </div>
    </section>
  );
}

/** The system's media controls may take the picture out of the page. */
function usePictureInPicture(ref: React.RefObject<HTMLElement | null>): void {
  useEffect(() => {
    // setActionHandler throws for an action that the browser does not know, which without the
    // catch would break the effect.
    const handle = (handler: (() => void) | null) => {
      try {
        navigator.mediaSession?.setActionHandler('enterpictureinpicture' as MediaSessionAction, handler);
      } catch {
        // Not every browser knows the action.
      }
    };
    // The video is looked up when the system asks, not when the effect runs, since the featured
    // person may have changed by then. The first one in the window is taken, so the featured
    // picture comes before one's own.
    handle(() => {
      ref.current
        ?.querySelector('video')
        ?.requestPictureInPicture()
        .catch(() => {});
    });
    // The media session belongs to the whole page, so the handler has to be taken away with the
    // window.
    return () => handle(null);
  }, [ref]);
}
