/**
 * The desktop app's main process. This file is its order of events: what happens before the system is ready, what
 * once it is, and how the app takes links and ends. The other files hold what happens in each step.
 */
import { mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { app, protocol, safeStorage, session } from 'electron';
import { forwardWith } from './api.ts';
import { openChannels } from './bridge.ts';
import { watchDownloads } from './downloads.ts';
import { linkIn, takeLink } from './links.ts';
import { deviceId, registerDevice } from './push-device.ts';
import { allowPermissions, serveApp } from './serve.ts';
import { loadSession, sessionToken } from './session.ts';
import { isMac, isWindows, LINK_SCHEME, settings } from './settings.ts';
import { onBadge, showBadge } from './system/badge.ts';
import { makeTray } from './system/tray.ts';
import { startUpdates, updateItems } from './system/update.ts';
import { printPage } from './windows/context-menu.ts';
import { guardPage } from './windows/guard.ts';
import { mainWindow, openMainWindow, show } from './windows/main-window.ts';
import { appItems, makeMenu } from './windows/menus.ts';
import { closePopups } from './windows/popup-window.ts';
import { startQuitting } from './windows/shell.ts';

protocol.registerSchemesAsPrivileged([
  {
    scheme: 'app',
    privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true, codeCache: true },
  },
]);
if (settings.userData) {
  mkdirSync(settings.userData, { recursive: true });
  app.setPath('userData', settings.userData);
}
// The instance that holds the lock gets this one's arguments.
if (app.requestSingleInstanceLock()) start();
else app.quit();

function start(): void {
  registerLinks();
  if (isWindows) app.setAppUserModelId('com.halvo.varno');

  const started = app.whenReady().then(startShell);
  app.on('second-instance', (_event, args) => void started.then(() => takeSecondStart(args)));
  // macOS hands links over this way, the one that starts the app even before it is ready.
  app.on('open-url', (event, link) => {
    event.preventDefault();
    void started.then(() => takeLink(link));
  });
  app.on('web-contents-created', (_event, page) => guardPage(page));
  app.on('before-quit', () => {
    startQuitting();
    closePopups();
  });
  app.on('window-all-closed', () => {
    if (!isMac) app.quit();
  });
}

function takeSecondStart(args: readonly string[]): void {
  takeLink(linkIn(args));
  show();
}

function registerLinks(): void {
  const script = process.argv[1];
  if (app.isPackaged) app.setAsDefaultProtocolClient(LINK_SCHEME);
  else if (settings.registerLinks && script) {
    app.setAsDefaultProtocolClient(LINK_SCHEME, process.execPath, [resolve(script)]);
  }
}

let refreshTray = () => {};

async function startShell(): Promise<void> {
  await loadSession(safeStorage, app.getPath('userData'));
  forwardWith({
    apiSession: session.fromPartition('varno-api'),
    deviceId,
    // Cards of the other organization could not be answered any more.
    afterSwitch: () => {
      closePopups();
      return registerDevice();
    },
  });
  onBadge((count) => showBadge(mainWindow(), count));
  serveApp();
  allowPermissions();
  watchDownloads();
  openChannels();
  makeMenu(show, menuItems(), printPage);
  refreshTray = makeTray(show, menuItems);
  startUpdates(refreshMenus);
  openMainWindow();
  if (sessionToken()) void registerDevice();
  takeLink(linkIn(process.argv));
  app.on('activate', show);
}

/** What the tray's menu and the application's menu share. */
const menuItems = () => appItems(updateItems(), refreshMenus);

function refreshMenus(): void {
  refreshTray();
  makeMenu(show, menuItems(), printPage);
}
