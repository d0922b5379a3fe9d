/*
 * Draws the pictures of a call: one person's tile, and the video element for a camera or a shared
 * screen. CallTile works out from a single CallTileData record what to say and show, and keeps the
 * avatar rendered even when a camera picture comes with it. Both kinds of video go through
 * AttachedVideo, which hands its element to the calls store and differs only in the attach method
 * it is given.
 */
import { MicOff } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { takeLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import { callTileColours } from './colours.ts';
import type { CallTileData, WaitingState } from './layout.ts';
import style from './tiles.module.css';

/**
 * 'missed' shares the default branch, so a state without a case of its own also reads "No answer".
 * The 'held' handled here is a waiting state; the separate held flag of a tile is worded in
 * CallTile.
 */
export function waitingWord(waiting: WaitingState): string {
  switch (waiting) {
    case 'held':
      return translate('On hold');
    case 'ringing':
      return translate('Ringing…');
    case 'joining':
      return translate('Joining…');
    case 'declined':
      return translate('Declined');
    case 'missed':
    default:
      return translate('No answer');
  }
}

/** Somebody talks. */
export const TalkingBars = () => (
  <span aria-hidden="true" className={style.bars}>
    <i />
    <i />
    <i />
    <i />
  </span>
);

type Shown = Pick<CallTileData, 'identity' | 'name'>;

/** `key`: the track, since another one of the same person is attached anew. */
function AttachedVideo({
  identity,
  name,
  attach,
  isMirrored = false,
}: Shown & { attach: typeof calls.attachVideo; isMirrored?: boolean }) {
  const ref = useRef<HTMLVideoElement>(null);
  // The element is attached before the browser paints, and what attach returns becomes the
  // effect's cleanup. A new track id alone does not run this again, because it is not a
  // dependency. That is why the callers pass the id as key, which mounts a fresh element.
  useLayoutEffect(() => (ref.current ? attach(identity, ref.current) : undefined), [attach, identity]);
  return (
    <video
      ref={ref}
      autoPlay
      playsInline
      muted
      aria-label={translate("{name}'s camera", { name })}
      className={classes(style.video, isMirrored && style.mirrored)}
    />
  );
}

/** Somebody's camera. One sees oneself as in a mirror. */
export const CallVideo = ({ tile: { identity, name, videoSid, isLocal } }: { tile: CallTileData }) => (
  <AttachedVideo
    key={videoSid}
    identity={identity}
    name={name}
    attach={calls.attachVideo}
    isMirrored={isLocal}
  />
);

/**
 * Leaves isMirrored at false even for one's own screen, since mirrored text could not be read.
 */
export const ScreenVideo = ({ identity, name, screenSid }: Shown & { screenSid: string | null }) => (
  <AttachedVideo key={screenSid} identity={identity} name={name} attach={calls.attachScreen} />
);

/**
 * Both are needed: with cameraOn true and videoSid still null there is no track to attach, so the
 * avatar stays alone.
 */
export const showsCamera = ({ cameraOn, videoSid }: CallTileData): boolean => cameraOn && videoSid !== null;

type CallTileProps = {
  tile: CallTileData;
  avatarSize: number;
  className?: string;
  /** What pressing it does. `takesFocus`: it comes in the place of the tile that somebody pressed. */
  pick?: { label: string; takesFocus: boolean; onPick: () => void } | undefined;
};

/**
 * A waiting state wins over held, and held over muted, both in the spoken label and in the visible
 * line. The pick button is left out while somebody is waiting, even if the caller passed one.
 */
export function CallTile({ tile, avatarSize, className, pick }: CallTileProps) {
  const { identity, name, micOn, speaking, isLocal, held, waiting } = tile;
  // Somebody on hold with the microphone off therefore shows "On hold" and no crossed-out
  // microphone.
  const isMuted = !micOn && !waiting && !held;
  const shownName = isLocal ? translate('{name} (you)', { name }) : name;
  // What does not apply is left as false. For oneself as Ann, muted and silent, this is "Ann
  // (you)", "muted", false.
  const parts = [
    shownName,
    waiting ? waitingWord(waiting) : held ? translate('on hold') : isMuted && translate('muted'),
    speaking && translate('talking'),
  ];
  return (
    <section
      aria-label={withCommas(parts)}
      data-waiting={waiting}
      className={classes(style.tile, speaking && style.speaking, className)}
      style={callTileColours(identity)}
    >
      {/* Until the first picture comes, too. */}
      <PersonAvatar membershipId={identity} name={name} size={avatarSize} className={style.face} />
      {showsCamera(tile) && <CallVideo tile={tile} />}
      <p className={style.name}>
        <span dir={isLocal ? undefined : 'auto'} className={text.clip} title={shownName}>
          {shownName}
        </span>
        {waiting ? (
          <span>{waitingWord(waiting)}</span>
        ) : held ? (
          <span>{translate('On hold')}</span>
        ) : (
          isMuted && <MicOff role="img" aria-label={translate('Muted')} />
        )}
        {speaking && !showsCamera(tile) && <TalkingBars />}
      </p>
      {pick && !waiting && (
        <button
          ref={pick.takesFocus ? takeLostFocus : undefined}
          type="button"
          aria-label={pick.label}
          title={pick.label}
          onClick={pick.onPick}
        />
      )}
    </section>
  );
}
