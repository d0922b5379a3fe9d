/** The icon beside the system's clock. macOS has the dock instead. */
import { Menu, nativeImage, Tray } from 'electron';
import { ICON } from '../app-pages.ts';
import { isMac } from '../settings.ts';
import { group, type MenuItems, quitItem, separator } from '../windows/menus.ts';
import { words } from '../words.ts';

/** Without a reference the icon would be gone after a while. */
let tray: Tray | undefined;

/** Answers what builds the icon's menu anew. */
export function makeTray(show: () => void, items: () => MenuItems): () => void {
  if (isMac) return () => {};
  const made = new Tray(nativeImage.createFromPath(ICON).resize({ width: 32, height: 32 }));
  tray = made;
  setTrayTip('Halvo Varno');
  made.on('click', show);
  const refresh = () =>
    made.setContextMenu(
      Menu.buildFromTemplate([
        { label: words('Open Halvo Varno'), click: show },
        separator,
        ...group(items()),
        quitItem(),
      ]),
    );
  refresh();
  return refresh;
}

export function setTrayTip(text: string): void {
  tray?.setToolTip(text);
}
