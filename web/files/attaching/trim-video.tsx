/*
 * Shows a preview of a video with two sliders for the start and end of the part to send. The range
 * is the shared state: it sets the sliders, the marked part of the strip, the estimated size and
 * whether sending is allowed. Moving a slider corrects the range and shows the picture at that
 * point, and playing keeps to the range. Times are in ms here, while the video element counts in
 * seconds, so they are converted on the way in and out.
 */
import { Play } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { MAX_VIDEO_BYTES } from '#shared/vocabulary/files.ts';
import { minutesText } from '#web/foundation/countdown.tsx';
import { formatFileSize } from '#web/foundation/format.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { TrimRange } from '../uploads/shrink-video.ts';
import style from './attaching.module.css';
import { takeFocus } from './take-focus.ts';
import { showFrames } from './video-frames.ts';
import { clampTrimRange, estimateVideoBytes, fitsVideoLimit, longestFittingMs } from './video-size.ts';

type TrimVideoProps = {
  address: string;
  /** In ms, like the range. */
  duration: number;
  titleId: string;
  onBack: () => void;
  onSend: (range: TrimRange) => void;
};

/**
 * Part seconds are dropped: 192,900 ms are shown as 3:12.
 */
const clock = (ms: number) => minutesText(Math.floor(ms / 1000));
/** So close to its end it begins anew. */
const AT_END_MS = 50;

/** Chooses the part of a video that is sent. */
export function TrimVideo({ address, duration, titleId, onBack, onSend }: TrimVideoProps) {
  const video = useRef<HTMLVideoElement>(null);
  // This follows the element's own play and pause events, so the icon is also right when a slider
  // or the end of the range stops the video.
  const [isPlaying, setPlaying] = useState(false);
  const [frames, setFrames] = useState<readonly string[]>([]);
  // It begins with as much from the start as fits, or the whole video if that is shorter. This is
  // worked out once, on the first render.
  const [range, setRange] = useState(() => ({ startMs: 0, endMs: Math.min(duration, longestFittingMs()) }));
  const { startMs, endMs } = range;
  const length = endMs - startMs;
  const fits = fitsVideoLimit(length);
  // Frames arrive one by one and are added in that order. When the video changes or the view
  // closes, the signal tells showFrames to stop, and the check inside drops a frame that still
  // comes late, so that it cannot mix with those of the next video.
  useEffect(() => {
    const left = new AbortController();
    setFrames([]);
    void showFrames(address, duration, left.signal, (frame) => {
      if (!left.signal.aborted) setFrames((shown) => [...shown, frame]);
    });
    return () => left.abort();
  }, [address, duration]);

  const seek = (ms: number) => {
    if (video.current) video.current.currentTime = ms / 1000;
  };
  function togglePlaying() {
    const player = video.current;
    if (!player) return;
    if (!player.paused) {
      player.pause();
      return;
    }
    // Playing goes on from where it stopped if that lies within the range, and otherwise starts at
    // its beginning. With a range of 0 to 192,000, a stop at 191,960 is past 191,950 and begins
    // anew.
    const at = player.currentTime * 1000;
    if (at < startMs || at >= endMs - AT_END_MS) seek(startMs);
    // A phone may refuse; then another tap does it.
    player.play().catch(() => {});
  }
  // The clamping is told which end was moved as well as the wanted range. The preview uses its
  // result and not the range above, which keeps the old values until the next render.
  function move(moved: 'start' | 'end', ms: number) {
    // The computed key replaces one end: "start" becomes startMs and "end" becomes endMs.
    const next = clampTrimRange({ ...range, [`${moved}Ms`]: ms }, duration, moved);
    setRange(next);
    video.current?.pause();
    seek(moved === 'start' ? next.startMs : next.endMs);
  }
  // This is a plain function and not a component. A component defined in here would be a new one
  // on each render, and React would replace the input in the middle of a drag. The spoken value is
  // a clock time, since the bare number is in ms.
  const slider = (moved: 'start' | 'end', label: string, value: number) => (
    <input
      type="range"
      aria-label={label}
      aria-valuetext={clock(value)}
      min={0}
      max={duration}
      step={100}
      value={value}
      onChange={({ target }) => move(moved, target.valueAsNumber)}
    />
  );
  return (
    <>
      <h2 id={titleId} ref={takeFocus} tabIndex={-1}>
        {translate('Trim it')}
      </h2>
      <button
        type="button"
        className={style.preview}
        aria-label={isPlaying ? translate('Pause') : translate('Play')}
        onClick={togglePlaying}
      >
        {/* oxlint-disable-next-line jsx-a11y/media-has-caption -- the person's own, not sent yet */}
        <video
          ref={video}
          src={address}
          playsInline
          preload="auto"
          onLoadedMetadata={() => seek(startMs)}
          onPlay={() => setPlaying(true)}
          onPause={() => setPlaying(false)}
          onTimeUpdate={({ currentTarget }) => {
            // The browser reports the time only now and then, so the video may run slightly past
            // the end before it is paused. The next tap then starts from the beginning of the
            // range.
            if (currentTarget.currentTime * 1000 >= endMs) currentTarget.pause();
          }}
        />
        {!isPlaying && <Play />}
      </button>
      <div
        className={style.strip}
        style={{ ['--start' as string]: startMs / duration, ['--end' as string]: endMs / duration }}
      >
        {frames.map((frame, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- frames have nothing but their place
          <img key={index} src={frame} alt="" />
        ))}
        <i />
        {slider('start', translate('Start|of a film'), startMs)}
        {slider('end', translate('End|of a film'), endMs)}
      </div>
      <p role="status">
        {translate('{from} to {to} · about {size}', {
          from: clock(startMs),
          to: clock(endMs),
          size: formatFileSize(estimateVideoBytes(length)),
        })}
      </p>
      {!fits && (
        <p role="alert" className={style.bad}>
          {translate('Still over {limit} MB. Make it shorter.', { limit: MAX_VIDEO_BYTES / 1024 / 1024 })}
        </p>
      )}
      <footer>
        <Button disabled={!fits} onClick={() => onSend(range)}>
          {translate('Send')}
        </Button>
        <Button variant="secondary" onClick={onBack}>
          {translate('Back')}
        </Button>
      </footer>
    </>
  );
}
