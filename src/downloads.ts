/** The app shows no downloads, as a browser would. So its page tells of those that break off. */
import { session } from 'electron';
import { tellMainPage } from './windows/main-window.ts';

export function watchDownloads(): void {
  session.defaultSession.on('will-download', (_event, item) => {
    item.on('updated', (_updated, state) => {
      // It could go on, but nothing here would ever ask for that. Ended so, it leaves no half of a file.
      if (state !== 'interrupted') return;
      tellMainPage('varno:download-failed', item.getFilename());
      item.cancel();
    });
    item.once('done', (_done, state) => {
      if (state === 'interrupted') tellMainPage('varno:download-failed', item.getFilename());
    });
  });
}
