/*
 * Starts the app in the browser, the desktop app and the native phone app. Listeners for opened
 * paths and pressed notifications are set up first, then `start` draws `AppRoot`. In a native app
 * the phone's own boot runs before that, and `start` follows even when the boot fails, after the
 * error is logged.
 */
import '#web/foundation/look/look.css';
import '#web/foundation/look/fonts.css';
import { askNavigate, isNativeApp, varnoDesktop } from '#web/foundation/host.ts';
import { openNews } from '#web/foundation/openers.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { startPages } from '#web/foundation/start-pages.tsx';
import { AppRoot, fetchPageAlone } from './root/app-root.tsx';
import { hearPressedNotifications } from './root/notification-open.ts';
import { askWhoIsThere } from './root/signed-in.ts';
import { fetchAhead } from './routes.tsx';
import { startTitleBarTracking } from './title-bar.ts';

varnoDesktop?.onOpen((path, organizationId) => {
  if (organizationId) openNews(path, organizationId);
  else askNavigate(path);
});

hearPressedNotifications();

/** For so long nobody misses the first screen. Most often it can be drawn whole by then, without a placeholder before it. */
const SOON_MS = 250;

function start(): void {
  const { pathname } = location;
  const needed = fetchPageAlone(pathname) ?? Promise.all([askWhoIsThere(), fetchAhead(pathname)]);
  const soon = sleep(SOON_MS);
  // Whichever settles first ends the wait: data that comes after 80 ms ends it at 80 ms, data that
  // takes 900 ms no longer holds it after 250.
  startPages(<AppRoot />, Promise.race([needed, soon]));
  startTitleBarTracking();
}

async function startOnPhone(): Promise<void> {
  const { bootApp } = await import('./phone/boot.ts');
  await bootApp();
}

if (isNativeApp()) void startOnPhone().catch(console.error).finally(start);
else start();
