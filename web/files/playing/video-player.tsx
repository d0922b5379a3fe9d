import { Pause, Play, RotateCcw, RotateCw } from 'lucide-react';
import { type KeyboardEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { playedEnough } from '../public/kept-media.ts';
import { PlayerBar } from './player-bar.tsx';
import { type PlayerAction, videoPlayerKey } from './player-keys.ts';
import { clampSeek } from './times.ts';
import { useVideoState } from './use-video.ts';
import style from './video-player.module.css';

type VideoPlayerProps = {
  src: string;
  poster?: string;
  name: string;
  autoPlay?: boolean;
  /** Somebody has seen so much that they may come back to it. */
  onPlayedEnough?: () => void;
};

const HIDE_MS = 3000;
const DOUBLE_TAP_MS = 300;
/** How long a tap at a side waits for a second one. */
const TAP_MS = 260;
const RIPPLE_MS = 700;

type Side = 'back' | 'forward';

/** Plays a film. Another one needs another player: give it the address as its key. */
export function VideoPlayer({ src, poster, name, autoPlay = true, onPlayedEnough }: VideoPlayerProps) {
  const frame = useRef<HTMLDivElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const state = useVideoState(video);
  const [isHeld, setHeld] = useState(false);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const { isIdle, wake, hide } = useIdle(state.isPlaying && !isHeld && !isMenuOpen);
  /** The press itself shows the controls: a tap must not hide them again. */
  const wasIdle = useRef(false);
  const { ripple, showRipple } = useRipple();
  usePlayedEnough(video, onPlayedEnough);
  useLeaving(video);
  // The keys work at once.
  useEffect(() => frame.current?.focus({ preventScroll: true }), []);
  // Also when the button that was pressed last has gone with the other controls.
  useLayoutEffect(() => {
    if (isIdle && frame.current?.contains(document.activeElement))
      frame.current.focus({ preventScroll: true });
  }, [isIdle]);

  const seek = (seconds: number) => {
    if (video.current) video.current.currentTime = seconds;
    wake();
  };
  const skip = (seconds: number) => {
    const { currentTime = 0, duration = 0 } = video.current ?? {};
    seek(clampSeek(currentTime, seconds, duration));
  };
  const toggle = () => {
    const film = video.current;
    if (film?.paused) film.play().catch(() => {});
    else film?.pause();
    wake();
  };
  function run(action: PlayerAction) {
    const film = video.current;
    if (action.do === 'toggle') toggle();
    else if (action.do === 'skip') skip(action.seconds);
    else if (action.do === 'fullScreen') toggleFullScreen(frame.current, film);
    else if (film) film.muted = !film.muted;
    wake();
  }
  function onKeyDown(event: KeyboardEvent) {
    const isOnButton = event.target instanceof Element && event.target.closest('button, [role="menu"]');
    const action = videoPlayerKey(event);
    // A button that has the focus is pressed by Space itself.
    if (!action || event.defaultPrevented || (isOnButton && event.key === ' ')) return;
    event.preventDefault();
    run(action);
  }
  const onTap = useTaps({
    single: (pointerType) => {
      if (pointerType === 'mouse') toggle();
      else if (!wasIdle.current && state.isPlaying) hide();
    },
    double: (side) => {
      skip(side === 'back' ? -10 : 10);
      showRipple(side);
    },
  });
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- a player is used as a whole
    <div
      ref={frame}
      role="group"
      aria-label={name}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- as above
      tabIndex={0}
      data-player
      className={classes(style.player, isIdle && style.idle)}
      onKeyDown={onKeyDown}
      onPointerDown={() => {
        wasIdle.current = isIdle;
        wake();
      }}
      onPointerMove={({ pointerType }) => pointerType === 'mouse' && wake()}
    >
      {/* oxlint-disable-next-line jsx-a11y/media-has-caption, jsx-a11y/no-noninteractive-element-interactions -- nobody has written down what is said; the player has keys for this */}
      <video
        ref={video}
        src={src}
        poster={poster}
        playsInline
        preload="metadata"
        onLoadedMetadata={({ currentTarget }) => {
          // Browsers may refuse to start; the button stays. One that was loaded again goes on as it was.
          if (autoPlay && currentTarget.currentTime === 0) currentTarget.play().catch(() => {});
        }}
        onClick={(event) =>
          onTap(event.nativeEvent as unknown as globalThis.PointerEvent, event.currentTarget)
        }
      />
      {ripple && (
        <span className={style.ripple} data-side={ripple}>
          {ripple === 'back' ? translate('−10 s') : translate('+10 s')}
        </span>
      )}
      {state.isWaiting && (
        <span className={style.waiting}>
          <Spinner />
        </span>
      )}
      {state.hasFailed ? (
        <p role="alert" className={style.failed}>
          {translate('This video could not be played here. Download it instead.')}
        </p>
      ) : (
        <div className={style.controls} inert={isIdle}>
          <div className={style.middle}>
            <IconButton label={translate('Back 10 seconds')} icon={<RotateCcw />} onClick={() => skip(-10)} />
            <IconButton
              label={state.isPlaying ? translate('Pause') : translate('Play')}
              icon={state.isPlaying ? <Pause /> : <Play />}
              onClick={toggle}
            />
            <IconButton
              label={translate('Forward 10 seconds')}
              icon={<RotateCw />}
              onClick={() => skip(10)}
            />
          </div>
          <PlayerBar
            {...{ state, video, frame, poster }}
            onSeek={seek}
            onSkip={skip}
            onHold={setHeld}
            onMenu={setMenuOpen}
            onAction={run}
          />
        </div>
      )}
    </div>
  );
}

/** Some phones give only films the whole screen. */
type PhoneVideo = HTMLVideoElement & { webkitEnterFullscreen?: () => void };

function toggleFullScreen(frame: HTMLElement | null, film: PhoneVideo | null): void {
  const ignore = () => {};
  if (document.fullscreenElement) document.exitFullscreen().catch(ignore);
  else if (document.fullscreenEnabled) frame?.requestFullscreen().catch(ignore);
  else film?.webkitEnterFullscreen?.();
}

/** The controls go while the film plays and nobody moves. */
function useIdle(canHide: boolean): { isIdle: boolean; wake: () => void; hide: () => void } {
  const [moves, setMoves] = useState(0);
  /** The move after which they went. */
  const [hiddenAfter, setHiddenAfter] = useState(-1);
  useEffect(() => {
    if (!canHide) return undefined;
    const timer = setTimeout(() => setHiddenAfter(moves), HIDE_MS);
    return () => clearTimeout(timer);
  }, [canHide, moves]);
  return {
    isIdle: canHide && hiddenAfter === moves,
    wake: () => setMoves((before) => before + 1),
    hide: () => setHiddenAfter(moves),
  };
}

function useRipple(): { ripple: Side | null; showRipple: (side: Side) => void } {
  const [ripple, setRipple] = useState<{ side: Side } | null>(null);
  useEffect(() => {
    if (!ripple) return undefined;
    const timer = setTimeout(() => setRipple(null), RIPPLE_MS);
    return () => clearTimeout(timer);
  }, [ripple]);
  return { ripple: ripple?.side ?? null, showRipple: (side) => setRipple({ side }) };
}

type Taps = { single: (pointerType: string) => void; double: (side: Side) => void };
type Tap = Pick<globalThis.PointerEvent, 'clientX' | 'pointerType' | 'timeStamp'>;

/** Two taps at a side of the picture move on or back; one in the middle counts at once. */
function useTaps({ single, double }: Taps): (tap: Tap, picture: Element) => void {
  const last = useRef<{ side: Side; at: number }>(null);
  /** A tap at a side, until it is known to be the only one. */
  const [waiting, setWaiting] = useState<{ pointerType: string } | null>(null);
  const tapOnce = useEffectEvent(single);
  useEffect(() => {
    if (!waiting) return undefined;
    const timer = setTimeout(() => {
      setWaiting(null);
      tapOnce(waiting.pointerType);
    }, TAP_MS);
    return () => clearTimeout(timer);
  }, [waiting]);
  return ({ clientX, pointerType, timeStamp }, picture) => {
    const { left, width } = picture.getBoundingClientRect();
    const third = Math.floor(((clientX - left) / width) * 3);
    const side = third === 1 ? null : third < 1 ? 'back' : 'forward';
    const isDouble = side && last.current?.side === side && timeStamp - last.current.at < DOUBLE_TAP_MS;
    last.current = side && !isDouble ? { side, at: timeStamp } : null;
    setWaiting(side && !isDouble ? { pointerType } : null);
    if (isDouble) double(side);
    else if (!side) single(pointerType);
  };
}

function usePlayedEnough(
  video: { current: HTMLVideoElement | null },
  onPlayedEnough: () => void = () => {},
): void {
  const tell = useEffectEvent(onPlayedEnough);
  useEffect(() => {
    const film = video.current;
    if (!film) return undefined;
    const listening = new AbortController();
    const check = () => {
      if (!playedEnough(film.currentTime, film.duration, film.ended)) return;
      listening.abort();
      tell();
    };
    film.addEventListener('timeupdate', check, { signal: listening.signal });
    film.addEventListener('ended', check, { signal: listening.signal });
    return () => listening.abort();
  }, [video]);
}

/** A film that is gone makes no more sound, and its small window closes. */
function useLeaving(video: { current: HTMLVideoElement | null }): void {
  useEffect(() => {
    const film = video.current;
    return () => {
      film?.pause();
      if (film && document.pictureInPictureElement === film) document.exitPictureInPicture().catch(() => {});
    };
  }, [video]);
}
