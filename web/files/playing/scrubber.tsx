/*
 * Draws the line of a film with its loaded and played parts, and turns presses, drags and keys
 * into seeks. A press captures the pointer and reports a hold; each move then seeks at once, until
 * release ends the hold. A mouse that only hovers shows the time under it without seeking.
 */
import { type PointerEvent, useState } from 'react';
import { translate } from '#web/foundation/words.ts';
import { clamp } from '../numbers.ts';
import { LocalPicture } from '../tiles/file-picture.tsx';
import { fractionAt, videoTimeText } from './times.ts';
import type { VideoState } from './use-video.ts';
import style from './video-player.module.css';

type ScrubberProps = {
  state: VideoState;
  poster: string | undefined;
  onSeek: (seconds: number) => void;
  onSkip: (seconds: number) => void;
  /** Somebody holds it. */
  onHold: (isHeld: boolean) => void;
};

/** The line on which one sees and chooses the place in the film. */
export function Scrubber({ state, poster, onSeek, onSkip, onHold }: ScrubberProps) {
  const { position, duration, buffered } = state;
  const [held, setHeld] = useState<number | null>(null);
  /** Where the mouse or the finger points. */
  const [peek, setPeek] = useState<{ x: number; time: number } | null>(null);
  // While held, the chosen time counts, as the film may lag behind. A held time of 0 counts too,
  // since only null means not held.
  const shown = held ?? position;
  const share = (seconds: number) => `${duration > 0 ? (seconds / duration) * 100 : 0}%`;

  function pointTo(event: PointerEvent<HTMLElement>, seeks: boolean) {
    const line = event.currentTarget;
    const fraction = fractionAt(line, event.clientX);
    const time = fraction * duration;
    // Keeps the middle of the label 64 px from both ends: on a line of 400 px, a fraction of 0.02
    // gives 8 and becomes 64. Below 128 px of width the upper bound would drop under the lower
    // one, so it stays at 64.
    setPeek({ x: clamp(fraction * line.clientWidth, 64, Math.max(64, line.clientWidth - 64)), time });
    if (!seeks) return;
    setHeld(time);
    onSeek(time);
  }
  function release() {
    setPeek(null);
    // Only a release that ends a hold may report one.
    if (held === null) return;
    setHeld(null);
    onHold(false);
  }
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={translate('Position in the video')}
      aria-valuemin={0}
      aria-valuemax={Math.floor(duration)}
      aria-valuenow={Math.floor(shown)}
      aria-valuetext={translate('{now} of {total}', {
        now: videoTimeText(shown),
        total: videoTimeText(duration),
      })}
      className={style.scrubber}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        // Moves and the release still arrive here when the pointer leaves the line.
        event.currentTarget.setPointerCapture(event.pointerId);
        onHold(true);
        pointTo(event, true);
      }}
      onPointerMove={(event) => {
        if (held !== null) pointTo(event, true);
        else if (event.pointerType === 'mouse') pointTo(event, false);
      }}
      onPointerUp={release}
      onPointerCancel={release}
      onPointerLeave={() => held === null && setPeek(null)}
      onKeyDown={(event) => {
        const steps: Record<string, () => void> = {
          ArrowLeft: () => onSkip(-5),
          ArrowRight: () => onSkip(5),
          Home: () => onSeek(0),
          End: () => onSeek(duration),
        };
        const step = steps[event.key];
        if (!step || event.ctrlKey || event.metaKey || event.altKey) return;
        event.preventDefault();
        // VideoPlayer maps the arrow keys as well, and one press must not skip twice.
        event.stopPropagation();
        step();
      }}
    >
      <i style={{ inlineSize: share(buffered) }} />
      <i style={{ inlineSize: share(shown) }} />
      <b style={{ insetInlineStart: share(shown) }} />
      {peek && duration > 0 && (
        <span className={style.peek} style={{ insetInlineStart: peek.x }}>
          {poster && <LocalPicture address={poster} />}
          {videoTimeText(peek.time)}
        </span>
      )}
    </div>
  );
}
