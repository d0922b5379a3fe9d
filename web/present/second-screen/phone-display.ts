import type { PhoneDisplay } from '#web/foundation/host/phone-display.ts';

type Slides = { bytes: ArrayBuffer; key: string };
type DisplayEvents = {
  /** A screen is there, or gone. */
  onConnected: (isConnected: boolean) => void;
  /** It has the slides, and shows the first one. */
  onShown: () => void;
};

/**
 * Puts the slides on the screen that is plugged into the phone, or will be. Answers what takes them away. Nothing fails: the
 * presenter goes on without it.
 */
export function showOnPhoneDisplay(
  display: PhoneDisplay,
  { bytes, key }: Slides,
  { onConnected, onShown }: DisplayEvents,
): () => void {
  let isOver = false;
  let isKnown = false;
  let isStaged = false;
  display.keepAwake(true);
  const stop = display.onChange((isConnected) => {
    isKnown = true;
    onConnected(isConnected);
  });
  const ask = async () => {
    const { connected } = await display.status();
    // A change that came meanwhile is newer.
    if (!isKnown && !isOver) onConnected(connected);
  };
  const show = async () => {
    const fileUrl = await display.stageFile(bytes.slice(0), key);
    isStaged = true;
    if (isOver) {
      display.unstageFile(key);
      return;
    }
    await display.show({ key, fileUrl });
    if (!isOver) onShown();
  };
  ask().catch(() => {});
  show().catch(() => {});
  return () => {
    isOver = true;
    stop();
    display.keepAwake(false);
    display.hide();
    if (isStaged) display.unstageFile(key);
  };
}
