import type { ToneId } from '#shared/vocabulary/notifications.ts';

let playing: HTMLAudioElement | undefined;

/** Plays one of the app's own sounds in place of the one that still plays. */
export function playTone(tone: ToneId): void {
  playing?.pause();
  playing = soundTone(tone);
}

/** The same, over whatever else plays. */
export function soundTone(tone: ToneId): HTMLAudioElement {
  const audio = new Audio(`/sounds/tone_${tone}.m4a`);
  // Browsers refuse sounds until the person has touched the page.
  audio.play().catch(() => {});
  return audio;
}
