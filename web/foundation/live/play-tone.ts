import type { ToneId } from '#shared/vocabulary/notifications.ts';

let playing: HTMLAudioElement | undefined;

/** Plays one of the app's own sounds in place of the one that still plays. */
export function playTone(tone: ToneId): void {
  playing?.pause();
  playing = new Audio(`/sounds/tone_${tone}.m4a`);
  // Browsers refuse sounds until the person has touched the page.
  playing.play().catch(() => {});
}
