/**
 * What a person sees and does outside the app's pages, for tests: a parent process that opened a message channel
 * reads the system with `look` and uses it with the other functions. `electron.ts` tells how.
 */
import { app } from './app.ts';
import { browserTarget } from './browser.ts';
import { BrowserWindow } from './browser-window.ts';
import { clipboard } from './clipboard.ts';
import { answers, openDialogs } from './dialog.ts';
import { chooseLanguages } from './languages.ts';
import { getOpenMenu, Menu, type MenuItem } from './menu.ts';
import { shownNotifications } from './notification.ts';
import { readDisplays } from './screen.ts';
import { downloads } from './session.ts';
import { handedOver } from './shell.ts';
import { shownTrays } from './tray.ts';
import { printed } from './web-contents.ts';

/** `-` is a separator. Only what differs from an ordinary item is told. */
type ItemView =
  '-' | { label: string; enabled?: false; checked?: boolean; accelerator?: string; submenu?: ItemView[] };

const viewMenu = (menu: Menu | null | undefined): ItemView[] =>
  (menu?.items ?? [])
    .filter((item) => item.visible)
    .map((item) => {
      if (item.type === 'separator') return '-';
      const { label, enabled, checked, accelerator, submenu } = item;
      return {
        label,
        ...(enabled ? {} : { enabled }),
        ...(item.type === 'checkbox' && { checked }),
        ...(accelerator !== undefined && { accelerator }),
        ...(submenu && { submenu: viewMenu(submenu) }),
      };
    });

const menus = {
  app: () => Menu.getApplicationMenu(),
  tray: () => [...shownTrays][0]?.menu,
  context: getOpenMenu,
};

function findWindow(id: number) {
  const window = BrowserWindow.getAllWindows().find((open) => open.id === id);
  if (!window) throw new Error(`No window ${id} is open.`);
  return window;
}

export const surface = {
  /** Everything there is to see. */
  look: () => {
    const [tray] = shownTrays;
    return {
      windows: BrowserWindow.getAllWindows().map((window) => ({
        id: window.id,
        title: window.getTitle(),
        url: window.webContents.getURL(),
        bounds: window.getBounds(),
        visible: window.isVisible(),
        focused: window.isFocused(),
        state: window.state(),
        titleBarOverlay: window.look.titleBarOverlay,
        overlayIcon: window.look.overlayIcon ?? '',
        alwaysOnTop: window.isAlwaysOnTop(),
        zoomLevel: window.webContents.getZoomLevel(),
      })),
      tray: tray && { toolTip: tray.toolTip, size: tray.image.getSize(), menu: viewMenu(tray.menu) },
      menu: viewMenu(Menu.getApplicationMenu()),
      contextMenu: viewMenu(getOpenMenu()),
      badge: app.badgeCount,
      notifications: [...shownNotifications].map(({ title, body, silent }) => ({ title, body, silent })),
      dialogs: [...openDialogs].map(({ options }) => options),
      openedLinks: handedOver.links,
      linkSchemes: app.linkSchemes,
      loginItem: app.loginItem,
      clipboard: clipboard.readText(),
      printed,
      downloads,
    };
  },
  /** Presses an item by its labels, from the menu down: `press('app', 'File', 'Print…')`. */
  press: (menu: keyof typeof menus, ...labels: string[]) => {
    let items: MenuItem[] = menus[menu]()?.items ?? [];
    let item: MenuItem | undefined;
    for (const label of labels) {
      item = items.find((one) => one.label === label);
      if (!item?.enabled) throw new Error(`“${label}” cannot be pressed.`);
      items = item.submenu?.items ?? [];
    }
    if (menu === 'context') getOpenMenu()?.closePopup();
    item?.click();
  },
  clickTray: () => {
    for (const tray of shownTrays) tray.emit('click', {});
  },
  clickNotification: (title: string) => {
    const found = [...shownNotifications].find((notification) => notification.title === title);
    if (!found) throw new Error(`No notification says “${title}”.`);
    found.click();
  },
  pressDialog: (button: string) => {
    const [open] = openDialogs;
    open?.press((open.options.buttons ?? ['OK']).indexOf(button));
  },
  /** What the person will press in the boxes that the whole app waits for; otherwise they cancel. */
  answerDialogs: (button: string) => {
    answers.next = button;
  },
  /** What the frame of a window offers: `useWindow(1, 'close')`. */
  useWindow: (
    id: number,
    use: 'close' | 'minimize' | 'restore' | 'maximize' | 'unmaximize' | 'focus' | 'blur',
  ) => findWindow(id)[use](),
  moveWindow: (id: number, bounds: Partial<Electron.Rectangle>) => findWindow(id).setBounds(bounds),
  /** A link that macOS hands to the running app. Elsewhere a link starts the app again. */
  openLink: (link: string) => app.emit('open-url', { preventDefault: () => {} }, link),
  clickDock: () => app.emit('activate', {}, false),
  chooseLanguages,
  /** Puts a second display to the right of the first. */
  addDisplay: async (width: number, height: number) => {
    const browser = await browserTarget();
    await browser.send('Emulation.addScreen', { left: 1920, top: 0, width, height });
    await readDisplays(browser);
  },
  /** The system has no program for links from now on. */
  refuseLinks: () => {
    handedOver.refused = true;
  },
  exit: () => app.exit(),
};

export type Surface = typeof surface;
export type Asked = { id: number; ask: keyof Surface; args: unknown[] };
export type Answered = { id: number; value?: unknown; error?: string };

/** Answers a parent process that asks, and keeps running for no parent that does not. */
export function answerTests(): void {
  process.on('message', ({ id, ask, args }: Asked) => {
    const answer = async () => (surface[ask] as (...given: unknown[]) => unknown)(...args);
    answer().then(
      (value) => process.send?.({ id, value } satisfies Answered),
      (error: Error) => process.send?.({ id, error: error.message } satisfies Answered),
    );
  });
  process.channel?.unref();
  // Tests that were broken off leave no app behind.
  process.on('disconnect', () => app.exit());
}
