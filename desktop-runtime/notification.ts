/** System notifications. Tests read, click and close the ones that are shown. */
import { EventEmitter } from 'node:events';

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
  }
  close(): void {
    if (shownNotifications.delete(this)) this.emit('close', {});
  }
}
