/*
 * Draws the lower controls of the video player: the scrubber, the times, the speed menu and the
 * buttons for sound, small window and full screen. What it shows of the film comes in through the
 * state, and most wishes go back out through callbacks; only the speed and the small window act on
 * the video element directly. Whether the times show the length or what is left is remembered on
 * the device.
 */
import { Maximize, Minimize, PictureInPicture2, Volume2, VolumeX } from 'lucide-react';
import { type RefObject, useEffect, useState, useSyncExternalStore } from 'react';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PlayerAction } from './player-keys.ts';
import { Scrubber } from './scrubber.tsx';
import { videoTimeText } from './times.ts';
import type { VideoState } from './use-video.ts';
import style from './video-player.module.css';

type PlayerBarProps = {
  state: VideoState;
  video: RefObject<HTMLVideoElement | null>;
  frame: RefObject<HTMLElement | null>;
  poster: string | undefined;
  onSeek: (seconds: number) => void;
  onSkip: (seconds: number) => void;
  onHold: (isHeld: boolean) => void;
  onMenu: (isOpen: boolean) => void;
  onAction: (action: PlayerAction) => void;
};

/**
 * The rest, seeking, gathers onSeek, onSkip and onHold, which go to the Scrubber untouched.
 */
export function PlayerBar({ state, video, frame, poster, onAction, onMenu, ...seeking }: PlayerBarProps) {
  const isFull = useIsFull(frame);
  // iPhones may lack the standard way and offer full screen on the video element alone, so either
  // one is enough to show the button.
  const canBeFull = document.fullscreenEnabled || 'webkitEnterFullscreen' in HTMLVideoElement.prototype;
  return (
    <div className={style.bar}>
      <Scrubber state={state} poster={poster} {...seeking} />
      <div className={style.buttons}>
        <Times state={state} />
        <Speed video={video} onMenu={onMenu} />
        <IconButton
          label={state.isMuted ? translate('Sound on') : translate('Mute')}
          icon={state.isMuted ? <VolumeX /> : <Volume2 />}
          onClick={() => onAction({ do: 'mute' })}
        />
        {document.pictureInPictureEnabled && (
          <IconButton
            label={translate('Keep watching in a small window')}
            icon={<PictureInPicture2 />}
            onClick={() => void video.current?.requestPictureInPicture().catch(() => {})}
          />
        )}
        {canBeFull && (
          <IconButton
            label={isFull ? translate('Leave full screen') : translate('Full screen')}
            icon={isFull ? <Minimize /> : <Maximize />}
            onClick={() => onAction({ do: 'fullScreen' })}
          />
        )}
      </div>
    </div>
  );
}

/** Kept on the device: "1" shows how much is left. */
const SHOWS_LEFT = 'varno.vp.left';

function Times({ state: { position, duration } }: { state: VideoState }) {
  const [showsLeft, setShowsLeft] = useState(() => readFromDevice(SHOWS_LEFT) === '1');
  // While the length is unknown, duration is 0 and the difference could fall below zero. With 125
  // seconds in all and 60 played, 65 are left, shown as "-1:05".
  const left = Math.max(0, duration - position);
  return (
    <span className={style.times}>
      {videoTimeText(position)} /{' '}
      <button
        type="button"
        title={translate('Show length or time left')}
        onClick={() => {
          setShowsLeft(!showsLeft);
          // showsLeft still has the value from before the click here, so the choice stored is its
          // opposite, the same as the new state.
          keepOnDevice(SHOWS_LEFT, showsLeft ? '0' : '1');
        }}
      >
        {showsLeft ? `-${videoTimeText(left)}` : videoTimeText(duration)}
      </button>
    </span>
  );
}

const VIDEO_SPEEDS = [0.5, 1, 1.25, 1.5, 2];

function Speed({ video, onMenu }: Pick<PlayerBarProps, 'video' | 'onMenu'>) {
  // VideoState does not carry the speed, so it is kept here, starting at 1 as a new video element
  // does.
  const [speed, setSpeed] = useState(1);
  return (
    <Menu
      up
      trigger={(attributes) => (
        <button
          type="button"
          {...attributes}
          aria-label={translate('Playback speed {n} times', { n: speed })}
          className={classes(style.speed, speed !== 1 && style.changed)}
        >
          {speed}×
        </button>
      )}
      items={(close) => (
        <>
          <WhileOpen tell={onMenu} />
          {VIDEO_SPEEDS.map((choice) => (
            <button
              key={choice}
              type="button"
              role="menuitemradio"
              aria-checked={choice === speed}
              onClick={() => {
                setSpeed(choice);
                if (video.current) video.current.playbackRate = choice;
                close();
              }}
            >
              {choice}×
            </button>
          ))}
        </>
      )}
    />
  );
}

/** Tells that what it stands in is there. */
function WhileOpen({ tell }: { tell: (isOpen: boolean) => void }) {
  // The menu renders its items only while open, so mounting means open and the cleanup means
  // closed, also when the whole bar goes. The tell function must stay the same between renders, or
  // each new one would report closed and then open again.
  useEffect(() => {
    tell(true);
    return () => tell(false);
  }, [tell]);
  return null;
}

/**
 * Follows the document's event, so leaving with Escape changes the button too. Without the null
 * check, a missing frame would equal a missing full screen element and count as full.
 */
function useIsFull(frame: RefObject<HTMLElement | null>): boolean {
  return useSyncExternalStore(
    (listener) => {
      document.addEventListener('fullscreenchange', listener);
      return () => document.removeEventListener('fullscreenchange', listener);
    },
    () => frame.current !== null && document.fullscreenElement === frame.current,
  );
}
