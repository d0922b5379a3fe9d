/** What pens, fingers and mice tell. */
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';

export type PointerSample = { x: number; y: number; pressure: number };
type PointerIntent = 'draw' | 'erase' | 'pan' | 'ignore';

const PEN_SEEN_KEY = 'varno.lumra.pen';
const NEAT_WRITING_KEY = 'varno.lumra.neat';

export const pointerSample = ({ clientX, clientY, pressure }: PointerEvent): PointerSample => ({
  x: clientX,
  y: clientY,
  pressure: pressure || 0.5,
});

/** A browser tells of a pointer once a frame; this is all that happened since. */
export function coalescedSamples(event: PointerEvent): PointerSample[] {
  const events = event.getCoalescedEvents?.() ?? [];
  return (events.length > 0 ? events : [event]).map(pointerSample);
}

/** Where the pointer will be when the line is seen. It is drawn and never kept. */
export const predictedSamples = (event: PointerEvent): PointerSample[] =>
  (event.getPredictedEvents?.() ?? []).map(pointerSample);

/** Where there is a pen, fingers hold and move the paper. */
export const touchIntent = (isPenKnown: boolean): PointerIntent => (isPenKnown ? 'pan' : 'draw');

export function classifyPointer(
  { pointerType, button, buttons }: Pick<PointerEvent, 'pointerType' | 'button' | 'buttons'>,
  isPenKnown: boolean,
): PointerIntent {
  if (pointerType === 'pen') return button === 5 || (buttons & 32) !== 0 ? 'erase' : 'draw';
  if (pointerType === 'touch') return touchIntent(isPenKnown);
  if (pointerType !== 'mouse') return 'ignore';
  if (button === 1 || button === 2 || (buttons & 6) !== 0) return 'pan';
  return button === 0 ? 'draw' : 'ignore';
}

export const rememberPenSeen = (): void => keepOnDevice(PEN_SEEN_KEY, '1');
export const penWasSeen = (): boolean => readFromDevice(PEN_SEEN_KEY) === '1';

export const neatWritingOn = (): boolean => readFromDevice(NEAT_WRITING_KEY) !== '0';
export const setNeatWriting = (isOn: boolean): void => keepOnDevice(NEAT_WRITING_KEY, isOn ? '1' : '0');
