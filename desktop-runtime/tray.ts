/** The icon beside the system's clock. Tests read it, click it and press its menu. */
import { EventEmitter } from 'node:events';
import type { Menu } from './menu.ts';
import { type NativeImage, nativeImage } from './native-image.ts';

export const shownTrays = new Set<Tray>();

export class Tray extends EventEmitter {
  image: NativeImage;
  toolTip = '';
  menu: Menu | null = null;

  constructor(image: NativeImage | string) {
    super();
    this.image = typeof image === 'string' ? nativeImage.createFromPath(image) : image;
    shownTrays.add(this);
  }

  setToolTip(toolTip: string): void {
    this.toolTip = toolTip;
  }
  setContextMenu(menu: Menu | null): void {
    this.menu = menu;
  }
  destroy(): void {
    shownTrays.delete(this);
  }
  isDestroyed = () => !shownTrays.has(this);
}
