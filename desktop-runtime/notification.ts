/** System notifications. With a display the browser shows them; tests read, click and close those that are shown. */
import { EventEmitter } from 'node:events';
import { headless, openWindows } from './app.ts';

type Lines = { title: string; body: string; silent: boolean };

export const shownNotifications = new Set<Notification>();

export class Notification
  extends EventEmitter
  implements Partial<Omit<Electron.Notification, keyof NodeJS.EventEmitter>>
{
  title: string;
  body: string;
  silent: boolean;

  static isSupported = () => true;

  constructor({ title = '', body = '', silent = false }: Electron.NotificationConstructorOptions = {}) {
    super();
    this.title = title;
    this.body = body;
    this.silent = silent;
  }

  show(): void {
    shownNotifications.add(this);
    this.emit('show', {});
    if (!headless) void this.#showInBrowser();
  }
  close(): void {
    if (shownNotifications.delete(this)) this.emit('close', {});
  }
  click(): void {
    if (shownNotifications.delete(this)) this.emit('click', {});
  }

  async #showInBrowser(): Promise<void> {
    const [window] = openWindows;
    const { title, body, silent } = this;
    const text = `(${notify})(${JSON.stringify({ title, body, silent })})`;
    const isClicked = await window?.webContents.executeJavaScript(text).catch(() => false);
    if (isClicked) this.click();
    else this.close();
  }
}

/** Runs in a page, which gets it as text. Answers whether the person clicked the notification or closed it. */
function notify({ title, ...options }: Lines): Promise<boolean> {
  const shown = new window.Notification(title, options);
  return new Promise((resolve) => {
    shown.addEventListener('click', () => resolve(true));
    shown.addEventListener('close', () => resolve(false));
  });
}
