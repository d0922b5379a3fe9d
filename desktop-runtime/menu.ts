/** Menus. No system shows them here: tests read and press them, and their shortcuts work in every window. */
import { EventEmitter } from 'node:events';
import { focusedWindow } from './app.ts';
import { roleOf } from './menu-roles.ts';

type Template = Electron.MenuItemConstructorOptions;

export class MenuItem {
  readonly id: string;
  readonly type: NonNullable<Template['type']>;
  readonly role: Template['role'];
  readonly accelerator: string | undefined;
  readonly submenu: Menu | undefined;
  label: string;
  enabled: boolean;
  visible: boolean;
  checked: boolean;
  readonly #template: Template;

  constructor(template: Template) {
    const role = roleOf(template.role);
    const members = template.submenu ?? role?.members;
    this.#template = template;
    this.id = template.id ?? '';
    this.type = template.type ?? (members ? 'submenu' : 'normal');
    this.role = template.role;
    this.accelerator = template.accelerator ?? role?.keys;
    this.submenu = Array.isArray(members) ? Menu.buildFromTemplate(members) : (members as Menu | undefined);
    this.label = template.label ?? role?.label ?? '';
    this.enabled = template.enabled ?? true;
    this.visible = template.visible ?? true;
    this.checked = template.checked ?? false;
  }

  /** What a click on the item does, or its shortcut. */
  click(): void {
    const window = focusedWindow();
    if (this.type === 'checkbox') this.checked = !this.checked;
    const act = roleOf(this.role)?.act;
    if (window) act?.(window);
    this.#template.click?.(this as never, window, {});
  }
}

export class Menu extends EventEmitter {
  items: MenuItem[] = [];

  static buildFromTemplate(template: (Template | MenuItem)[]): Menu {
    const menu = new Menu();
    for (const item of template) menu.append(item);
    return menu;
  }
  static getApplicationMenu = (): Menu | null => applicationMenu;
  static setApplicationMenu(menu: Menu | null): void {
    applicationMenu = menu;
  }

  append(item: Template | MenuItem): void {
    this.insert(this.items.length, item);
  }
  insert(place: number, item: Template | MenuItem): void {
    this.items.splice(place, 0, item instanceof MenuItem ? item : new MenuItem(item));
  }

  popup({ callback }: Electron.PopupOptions = {}): void {
    openMenu?.closePopup();
    setOpenMenu(this);
    if (callback) this.once('menu-will-close', callback);
    this.emit('menu-will-show', {});
  }
  closePopup(): void {
    if (openMenu !== this) return;
    setOpenMenu(null);
    this.emit('menu-will-close', {});
  }
}

let applicationMenu: Menu | null = null;
let openMenu: Menu | null = null;
const setOpenMenu = (menu: Menu | null): void => {
  openMenu = menu;
};

/** The menu that stands open over a window. */
export const getOpenMenu = (): Menu | null => openMenu;

const allItems = (menu: Menu): MenuItem[] =>
  menu.items.flatMap((item) => [item, ...(item.submenu ? allItems(item.submenu) : [])]);

/** Presses the item of the application menu that has these keys; false when there is none. */
export function pressShortcut(input: Electron.Input): boolean {
  const item = allItems(applicationMenu ?? new Menu()).find(
    ({ accelerator, enabled }) => enabled && accelerator && isPressed(accelerator, input),
  );
  item?.click();
  return item !== undefined;
}

/** Whether the keys of a shortcut like `CmdOrCtrl+Shift+P` are those that were pressed. */
function isPressed(accelerator: string, { key, control, meta, alt, shift }: Electron.Input): boolean {
  const words = accelerator.toLowerCase().split('+');
  const letter = words.pop();
  const has = (...names: string[]) => names.some((name) => words.includes(name));
  const either = has('cmdorctrl', 'commandorcontrol');
  const mac = process.platform === 'darwin';
  // The plus sign cannot be typed without Shift on many keyboards.
  const typed = key === '+' ? 'plus' : key.toLowerCase();
  return (
    typed === letter &&
    control === (has('ctrl', 'control') || (either && !mac)) &&
    meta === (has('cmd', 'command', 'super', 'meta') || (either && mac)) &&
    alt === has('alt', 'option') &&
    (typed === 'plus' || shift === has('shift'))
  );
}
