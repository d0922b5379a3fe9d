import { type RefObject, useEffect, useState } from 'react';
import { goOnPlaying } from './go-on-playing.ts';

/** What a film is doing. Times are in seconds. */
export type VideoState = {
  isPlaying: boolean;
  /** It loads, or looks for the place. */
  isWaiting: boolean;
  hasFailed: boolean;
  position: number;
  /** 0 while it is not known. */
  duration: number;
  /** How far it could play without loading more. */
  buffered: number;
  isMuted: boolean;
};

const AT_REST: VideoState = {
  isPlaying: false,
  isWaiting: false,
  hasFailed: false,
  position: 0,
  duration: 0,
  buffered: 0,
  isMuted: false,
};

const EVENTS = [
  'play',
  'pause',
  'playing',
  'waiting',
  'seeking',
  'seeked',
  'canplay',
  'timeupdate',
  'durationchange',
  'progress',
  'volumechange',
  'ended',
  'error',
] as const;

/** The state of the film itself: whatever changes it, the page shows it. */
export function useVideoState(video: RefObject<HTMLVideoElement | null>): VideoState {
  const [state, setState] = useState(AT_REST);
  useEffect(() => {
    const film = video.current;
    if (!film) return undefined;
    const listening = new AbortController();
    const goesOn = goOnPlaying(film, listening.signal);
    const read = () =>
      setState(({ duration }) => ({ ...stateOf(film, goesOn()), ...(goesOn() && { duration }) }));
    for (const event of EVENTS) film.addEventListener(event, read, { signal: listening.signal });
    read();
    return () => listening.abort();
  }, [video]);
  return state;
}

function stateOf(film: HTMLVideoElement, goesOn: boolean): VideoState {
  const { paused, ended, currentTime, duration, buffered, muted, seeking, readyState, error } = film;
  const ranges = Array.from({ length: buffered.length }, (_, range) => [
    buffered.start(range),
    buffered.end(range),
  ]);
  const around = ranges.find(([from = 0, to = 0]) => from <= currentTime + 0.25 && to >= currentTime);
  const isPlaying = !paused && !ended;
  return {
    isPlaying,
    isWaiting: goesOn || (!error && (seeking || (isPlaying && readyState < film.HAVE_FUTURE_DATA))),
    hasFailed: error !== null && !goesOn,
    position: currentTime,
    duration: Number.isFinite(duration) ? duration : 0,
    buffered: around?.[1] ?? 0,
    isMuted: muted,
  };
}
