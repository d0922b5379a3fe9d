/** Events as their listeners know them: one object that can be told to prevent what would follow. */
import type { EventEmitter } from 'node:events';

type PreventableEvent = { defaultPrevented: boolean; preventDefault: () => void };

/** Tells the listeners and answers whether one of them prevented what would follow. */
export function emitPreventable(
  emitter: EventEmitter,
  name: string,
  details: object = {},
  ...args: unknown[]
): boolean {
  const event: PreventableEvent = {
    ...details,
    defaultPrevented: false,
    preventDefault: () => {
      event.defaultPrevented = true;
    },
  };
  emitter.emit(name, event, ...args);
  return event.defaultPrevented;
}
