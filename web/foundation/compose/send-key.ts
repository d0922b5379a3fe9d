/** Which key sends from a text box, as the person chose on this device. */
import { keepOnDevice, readFromDevice } from '../device/device-storage.ts';
import { createStore, useStore } from '../store.ts';

/** The other one of the two makes a new line. */
export type SendKey = 'enter' | 'shift-enter';

const KEY = 'varno.enter-sends';
/** Null until the person chooses. */
const chosen = createStore(storedChoice());

function storedChoice(): SendKey | null {
  const stored = readFromDevice(KEY);
  return stored === 'enter' || stored === 'shift-enter' ? stored : null;
}

// Chosen in another window.
addEventListener('storage', ({ key }) => {
  if (key === KEY || key === null) chosen.set(storedChoice());
});

/** Phones and tablets start with Enter for a new line: their keyboards have no Shift and Enter. */
const isTouchDevice = () => matchMedia('(hover: none)').matches;

const inForce = (choice: SendKey | null): SendKey => choice ?? (isTouchDevice() ? 'shift-enter' : 'enter');

export const useEnterSends = (): SendKey => inForce(useStore(chosen));

export function setEnterSends(key: SendKey): void {
  keepOnDevice(KEY, key);
  chosen.set(key);
}

/** Takes React's event of a key pressed in a text box. */
export function isSendKey({ nativeEvent: press }: { nativeEvent: KeyboardEvent }): boolean {
  // Enter also ends a word of an input method. Safari tells that only by the key code.
  if (press.key !== 'Enter' || press.isComposing || press.keyCode === 229 || press.altKey) return false;
  if (press.ctrlKey || press.metaKey) return true;
  const choice = chosen.get();
  if (inForce(choice) === 'enter') return !press.shiftKey;
  return press.shiftKey && choice !== null;
}
