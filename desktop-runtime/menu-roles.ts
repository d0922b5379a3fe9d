/** The standard menu items: what they are called, which keys press them and what they do. */
import { app } from './app.ts';

type Template = Electron.MenuItemConstructorOptions;
type RoleName = NonNullable<Template['role']>;
/**
 * Fallbacks for a menu item with this role: `MenuItem` takes the template's own `label`,
 * `accelerator` and `submenu` first and turns to `label`, `keys` and `members` only where those
 * are absent.
 */
type Role = {
  label: string;
  /**
   * Read by `isPressed`, which splits at each `+` and takes the last word as the key. The plus key
   * must therefore be spelled `Plus`; a literal `+` would leave an empty last word that matches
   * nothing.
   */
  keys?: string;
  /**
   * Looked up anew on each click and run before the template's own `click`, which it does not
   * replace.
   */
  act?: (window: Electron.BrowserWindow) => void;
  members?: Template[];
};

const mac = process.platform === 'darwin';
/**
 * One object can stand in several menus, because `Menu.insert` makes a new `MenuItem` from it each
 * time.
 */
const separator: Template = { type: 'separator' };
/**
 * The level is read at the moment of the press, so steps add up: from 0, two presses of Zoom In
 * give 0.5 and then 1.
 */
const zoomBy = (step: number) => (window: Electron.BrowserWindow) =>
  window.webContents.setZoomLevel(window.webContents.getZoomLevel() + step);
/** Chromium knows these keys itself. */
const edit = (
  label: string,
  command: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll',
) => ({
  label,
  // With no `keys`, such an item has no accelerator unless its template brings one, so
  // `pressShortcut` passes over it and the key stays with the page.
  act: (window: Electron.BrowserWindow) => window.webContents[command](),
});

/**
 * A role that is absent here gives its item no fallbacks. Labels with `app.name` are put together
 * once, when this module loads, so a later change of name does not reach them.
 */
const ROLES: Partial<Record<RoleName, Role>> = {
  undo: edit('Undo', 'undo'),
  redo: edit('Redo', 'redo'),
  cut: edit('Cut', 'cut'),
  copy: edit('Copy', 'copy'),
  paste: edit('Paste', 'paste'),
  delete: edit('Delete', 'delete'),
  selectAll: edit('Select All', 'selectAll'),
  reload: { label: 'Reload', keys: 'CmdOrCtrl+R', act: (window) => window.webContents.reload() },
  forceReload: {
    label: 'Force Reload',
    keys: 'Shift+CmdOrCtrl+R',
    act: (window) => window.webContents.reloadIgnoringCache(),
  },
  toggleDevTools: { label: 'Toggle Developer Tools' },
  resetZoom: {
    label: 'Actual Size',
    keys: 'CmdOrCtrl+0',
    act: (window) => window.webContents.setZoomLevel(0),
  },
  zoomIn: { label: 'Zoom In', keys: 'CmdOrCtrl+Plus', act: zoomBy(0.5) },
  zoomOut: { label: 'Zoom Out', keys: 'CmdOrCtrl+-', act: zoomBy(-0.5) },
  togglefullscreen: {
    label: 'Toggle Full Screen',
    keys: mac ? 'Ctrl+Command+F' : 'F11',
    act: (window) => window.setFullScreen(!window.isFullScreen()),
  },
  minimize: { label: 'Minimize', keys: 'CmdOrCtrl+M', act: (window) => window.minimize() },
  zoom: {
    label: 'Zoom',
    act: (window) => (window.isMaximized() ? window.unmaximize() : window.maximize()),
  },
  close: { label: mac ? 'Close Window' : 'Close', keys: 'CmdOrCtrl+W', act: (window) => window.close() },
  front: { label: 'Bring All to Front' },
  about: { label: `About ${app.name}` },
  hide: { label: `Hide ${app.name}`, keys: 'Command+H', act: (window) => window.hide() },
  hideOthers: { label: 'Hide Others', keys: 'Command+Alt+H' },
  unhide: { label: 'Show All' },
  quit: { label: mac ? `Quit ${app.name}` : 'Quit', keys: 'CmdOrCtrl+Q', act: () => app.quit() },
  editMenu: {
    label: 'Edit',
    members: [
      { role: 'undo' },
      { role: 'redo' },
      separator,
      { role: 'cut' },
      { role: 'copy' },
      { role: 'paste' },
      { role: 'delete' },
      separator,
      { role: 'selectAll' },
    ],
  },
  windowMenu: { label: 'Window', members: [{ role: 'minimize' }, { role: 'zoom' }, { role: 'close' }] },
  window: { label: 'Window' },
  help: { label: 'Help' },
  appMenu: { label: app.name },
};

export const roleOf = (name: RoleName | undefined): Role | undefined => name && ROLES[name];
