/** The application's menu, and the items that it shares with the tray's. */
import { app, Menu, type MenuItemConstructorOptions, shell } from 'electron';
import { isMac, settings } from '../settings.ts';
import { canOpenAtLogin, opensAtLogin, setOpenAtLogin } from '../system/login-item.ts';
import { words } from '../words.ts';

/**
 * Electron's own item shape, so these lists can be spread into one another and handed to a
 * template as they are.
 */
export type MenuItems = MenuItemConstructorOptions[];

export const separator: MenuItemConstructorOptions = { type: 'separator' };

/** A group of items, and the line that parts it from those that follow. */
export const group = (items: MenuItems): MenuItems => (items.length > 0 ? [...items, separator] : []);

/**
 * A function and not a constant, because words() picks the language at the moment of the call.
 * Each menu that is built thus gets its own item, with the label of that moment.
 */
export const quitItem = (): MenuItemConstructorOptions => ({
  label: words('Quit Halvo Varno'),
  click: () => app.quit(),
});

/**
 * Adds the login item after the update items, or gives the update items back unchanged where the
 * app cannot open at login. The tick is read once, while the list is built, so a later change
 * shows only in menus that are built again.
 */
export function appItems(updateItems: MenuItems, refreshMenus: () => void): MenuItems {
  if (!canOpenAtLogin) return updateItems;
  const openAtLogin: MenuItemConstructorOptions = {
    label: 'Open at Login',
    type: 'checkbox',
    checked: opensAtLogin(),
    // Electron has already flipped the tick when this runs, so `checked` is the new state and can
    // be stored as it is. The refresh comes after the storing, so that rebuilt menus read the new
    // value.
    click: ({ checked }) => {
      setOpenAtLogin(checked);
      refreshMenus();
    },
  };
  return [...updateItems, openAtLogin];
}

/**
 * Builds the whole menu bar and puts it in place of the one before, so it can be called again
 * whenever an item changes. On macOS `items` go into the app menu, elsewhere to the top of File.
 */
export function makeMenu(show: () => void, items: MenuItems, print: () => void): void {
  const printItem = { label: words('Print…'), accelerator: 'CmdOrCtrl+P', click: print };
  const keyedQuitItem = { ...quitItem(), accelerator: 'Ctrl+Q' };
  const menus: MenuItems = [
    { label: 'File', submenu: isMac ? [printItem] : [...group(items), printItem, separator, keyedQuitItem] },
    { role: 'editMenu' },
    { label: 'View', submenu: viewItems() },
    { role: 'window', submenu: windowItems(show) },
    { role: 'help', submenu: [{ label: 'Halvo Varno on the web', click: openInBrowser }] },
  ];
  // Has to come first: macOS takes the first menu of the template as the app's own.
  if (isMac) menus.unshift({ role: 'appMenu', submenu: macItems(items) });
  Menu.setApplicationMenu(Menu.buildFromTemplate(menus));
}

const macItems = (items: MenuItems): MenuItems => [
  { role: 'about' },
  separator,
  ...group(items),
  { role: 'hide' },
  { role: 'hideOthers' },
  { role: 'unhide' },
  separator,
  { role: 'quit' },
];

const viewItems = (): MenuItems => [
  { role: 'reload' },
  ...(app.isPackaged ? [] : [{ role: 'toggleDevTools' } as const]),
  separator,
  { role: 'resetZoom' },
  { role: 'zoomIn' },
  { role: 'zoomOut' },
  separator,
  { role: 'togglefullscreen' },
];

/**
 * Electron passes the focused window to a click. Without one, both optional calls in the Zoom item
 * do nothing.
 */
const windowItems = (show: () => void): MenuItems => [
  { role: 'minimize' },
  // The system's own item does nothing outside of macOS.
  isMac
    ? { role: 'zoom' }
    : { label: 'Zoom', click: (_item, win) => (win?.isMaximized() ? win.unmaximize() : win?.maximize()) },
  // "Actual Size" has the same keys, and keeps them.
  { label: 'Halvo Varno', accelerator: 'CmdOrCtrl+0', registerAccelerator: false, click: show },
  isMac ? { role: 'front' } : { role: 'close' },
];

const openInBrowser = () => void shell.openExternal(`${settings.server}/app`);
