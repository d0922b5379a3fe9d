/**
 * New versions of the app. It looks for them by itself, fetches them and installs them when it ends; people see one item
 * in its menus. Dialogs answer only those who asked.
 */

import { app, dialog, type MenuItemConstructorOptions, Notification } from 'electron';
import type { AppUpdater } from 'electron-updater';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { startQuitting } from '../windows/shell.ts';

const FIRST_CHECK_MS = 30_000;
const EVERY_MS = 6 * HOUR_MS;

type State = 'idle' | 'checking' | 'downloading' | 'ready';

let updater: AppUpdater | undefined;
let state: State = 'idle';
/** The person wants to know how the check ends. */
let asked = false;
let changed = () => {};
/** Without a reference it would be gone before anybody reads it. */
let told: Notification | undefined;

const canUpdate = () =>
  app.isPackaged && (process.platform !== 'linux' || process.env.APPIMAGE !== undefined);

/** `changed` is called whenever `updateItems` has something else to say. */
export function startUpdates(onChange: () => void): void {
  changed = onChange;
  if (!canUpdate()) return;
  const lookByItself = () => {
    if (state === 'idle') void look();
  };
  setTimeout(lookByItself, FIRST_CHECK_MS);
  setInterval(lookByItself, EVERY_MS);
}

/** It reads the app's own files as soon as it is loaded, and fails where they are damaged. */
async function findUpdater(): Promise<AppUpdater> {
  const { autoUpdater } = await import('electron-updater');
  if (!updater) followUpdater(autoUpdater);
  updater = autoUpdater;
  return updater;
}

function followUpdater(found: AppUpdater): void {
  found.autoDownload = true;
  found.autoInstallOnAppQuit = true;
  found.logger = null;
  found.on('checking-for-update', () => enter('checking'));
  found.on('update-available', () => enter('downloading'));
  found.on('update-not-available', () => {
    enter('idle');
    answer('info', 'Halvo Varno is up to date.', `You have version ${app.getVersion()}.`);
  });
  found.on('update-downloaded', ({ version }) => {
    asked = false;
    enter('ready');
    told = new Notification({
      title: 'An update for Halvo Varno is ready',
      body: `Version ${version} is installed when Halvo Varno restarts.`,
      silent: true,
    });
    told.show();
  });
  found.on('error', fail);
}

async function look(): Promise<void> {
  try {
    const found = await (await findUpdater()).checkForUpdates();
    await found?.downloadPromise;
  } catch {
    fail();
  }
}

function fail(): void {
  enter('idle');
  answer('warning', 'Could not check for updates.', 'Check your connection and try again later.');
}

function enter(next: State): void {
  state = next;
  changed();
}

function answer(type: 'info' | 'warning', message: string, detail: string): void {
  if (!asked) return;
  asked = false;
  void dialog.showMessageBox({ type, message, detail });
}

export function updateItems(): MenuItemConstructorOptions[] {
  if (!canUpdate()) return [];
  return [ITEMS[state]];
}

const ITEMS: Record<State, MenuItemConstructorOptions> = {
  ready: {
    label: 'Restart to Update',
    click: () => {
      startQuitting();
      updater?.quitAndInstall();
    },
  },
  checking: { label: 'Checking for Updates…', enabled: false },
  downloading: { label: 'Downloading Update…', enabled: false },
  idle: {
    label: 'Check for Updates…',
    click: () => {
      asked = true;
      void look();
    },
  },
};
