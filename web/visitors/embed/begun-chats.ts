/** The website itself notes who has a chat: what the chat's own page keeps is out of its reach. */
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';

/** Since the visitor last opened it. */
const KEPT_MS = 30 * DAY_MS;

const nameOf = (widget: string) => `halvovarno-lc-begun:${widget}`;

export const noteChat = (widget: string, isBegun: boolean): void =>
  keepOnDevice(nameOf(widget), isBegun ? `${Date.now()}` : null);

export const hasChat = (widget: string): boolean =>
  Date.now() - Number(readFromDevice(nameOf(widget))) < KEPT_MS;
