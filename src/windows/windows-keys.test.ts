import { EventEmitter } from 'node:events';
import type { BrowserWindow } from 'electron';
import { expect, it, vi } from 'vitest';
import { windowsKeys } from './windows-keys.ts';

// As a packaged app, so the table for Ctrl and Shift gets no entry for the developer tools.
vi.mock('electron', () => ({ app: { isPackaged: true, quit: () => {} } }));

/** Presses keys in a window with this zoom. Answers its zoom then, and how many keys the page was left. */
function press(zoom: number, ...keys: object[]) {
  let left = 0;
  const webContents = Object.assign(new EventEmitter(), {
    getZoomLevel: () => zoom,
    // Writes to the parameter itself, so the next key starts from the zoom that the last one left.
    setZoomLevel: (level: number) => {
      zoom = level;
    },
  });
  windowsKeys({ webContents } as unknown as BrowserWindow);
  for (const key of keys) {
    let isTaken = false;
    const event = {
      preventDefault: () => {
        isTaken = true;
      },
    };
    // Ctrl is held unless a key says otherwise. emit() runs the listener at once, so isTaken is
    // settled on the next line.
    webContents.emit('before-input-event', event, { type: 'keyDown', control: true, ...key });
    if (!isTaken) left++;
  }
  return { zoom, left };
}

// The first case goes from 4 to 4.5, then to 5, and stays there at the third key.
it.each([
  ['zoom in no further than it goes', 4, [{ key: '=' }, { key: '+', shift: true }, { key: '=' }], 5, 0],
  ['zoom out no further than it goes', -3, [{ key: '-' }], -3, 0],
  ['go back to the usual size', 2, [{ key: '0' }], 0, 0],
  ['leave characters typed with AltGr to the page', 1, [{ key: '0', alt: true }], 1, 1],
  ['keep the developer tools out of the finished app', 1, [{ key: 'I', shift: true }], 1, 1],
])('keys %s', (_what, before, keys, zoom, left) => {
  expect(press(before, ...keys)).toEqual({ zoom, left });
});
