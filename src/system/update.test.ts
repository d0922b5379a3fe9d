/*
 * Takes the updates through one long run: a failed start, silent and requested checks, a download
 * and the restart. The fake updater is an event emitter, so the test decides when each stage
 * comes. Dialogs, notifications and the call to quit all land in told, whose last call shows what
 * the person got. Each step builds on the state that the earlier ones left, so their order
 * matters.
 */
import { EventEmitter } from 'node:events';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';

const updater = Object.assign(new EventEmitter(), {
  checkForUpdates: vi.fn<() => Promise<void>>(async () => {}),
  quitAndInstall: vi.fn<() => void>(),
});
const told = vi.fn<(what: object) => void>();

let isDamaged = true;
vi.mock('electron-updater', () => ({
  // As a getter it is evaluated at each look, so the first can fail and a later one succeed
  // although the module stays loaded.
  get autoUpdater() {
    if (isDamaged) throw new Error('The app has no version.');
    return updater;
  },
}));
vi.mock('electron', () => ({
  app: { isPackaged: true, getVersion: () => '1.0.0' },
  dialog: { showMessageBox: async (box: object) => told(box) },
  Notification: class {
    constructor(lines: object) {
      told(lines);
    }
    show = () => {};
  },
}));
vi.mock('../windows/shell.ts', () => ({ startQuitting: () => told({ quits: true }) }));

beforeAll(() => {
  // On Linux updates are offered only where APPIMAGE is set; elsewhere it changes nothing.
  vi.stubEnv('APPIMAGE', '/opt/varno');
  vi.useFakeTimers();
});
afterAll(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

test('it looks for itself, answers those who asked, and installs when it restarts', async () => {
  const { startUpdates, updateItems } = await import('./update.ts');
  const item = () => updateItems()[0];
  const press = async () => {
    (item()?.click as (() => void) | undefined)?.();
    await vi.advanceTimersByTimeAsync(0);
  };
  startUpdates(() => {});
  // Whoever asks is told also where it cannot even begin.
  await press();
  await vi.dynamicImportSettled();
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  expect(told).toHaveBeenLastCalledWith(expect.objectContaining({ message: 'Could not check for updates.' }));
  told.mockClear();

  isDamaged = false;
  await vi.advanceTimersByTimeAsync(30_000);
  // The look that failed never got as far as checkForUpdates, so this is the first call.
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(1);
  updater.emit('checking-for-update');
  expect(item()).toMatchObject({ label: 'Checking for Updates…', enabled: false });
  updater.emit('update-not-available');
  // Nobody pressed the item for this check, so its result stays silent.
  expect(told).not.toHaveBeenCalled();

  await press();
  updater.emit('update-not-available');
  expect(told).toHaveBeenLastCalledWith({
    type: 'info',
    message: 'Halvo Varno is up to date.',
    detail: 'You have version 1.0.0.',
  });
  await press();
  updater.emit('error');
  expect(told).toHaveBeenLastCalledWith(expect.objectContaining({ message: 'Could not check for updates.' }));

  updater.emit('update-available');
  const checks = updater.checkForUpdates.mock.calls.length;
  // The interval fires once in this span, but it finds the state at 'downloading' instead of
  // 'idle' and starts no check.
  await vi.advanceTimersByTimeAsync(6 * HOUR_MS);
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(checks);
  updater.emit('update-downloaded', { version: '1.1.0' });
  expect(told).toHaveBeenLastCalledWith(
    expect.objectContaining({ title: 'An update for Halvo Varno is ready' }),
  );
  expect(item()?.label).toBe('Restart to Update');
  await press();
  expect(told).toHaveBeenLastCalledWith({ quits: true });
  expect(updater.quitAndInstall).toHaveBeenCalledOnce();
});
