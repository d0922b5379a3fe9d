import '#web/foundation/look/look.css';
import '#web/foundation/look/fonts.css';
import { askNavigate, isNativeApp, varnoDesktop } from '#web/foundation/host.ts';
import { openNews } from '#web/foundation/openers.ts';
import { startPages } from '#web/foundation/start-pages.tsx';
import { AppRoot, fetchPageAlone } from './root/app-root.tsx';
import { hearPressedNotifications } from './root/notification-open.ts';
import { fetchAhead } from './routes.tsx';
import { startTitleBarTracking } from './title-bar.ts';

varnoDesktop?.onOpen((path, organizationId) => {
  if (organizationId) openNews(path, organizationId);
  else askNavigate(path);
});

hearPressedNotifications();

function start(): void {
  fetchAhead(location.pathname);
  fetchPageAlone(location.pathname);
  startPages(<AppRoot />);
  startTitleBarTracking();
}

async function startOnPhone(): Promise<void> {
  const { bootApp } = await import('./phone/boot.ts');
  await bootApp();
}

if (isNativeApp()) void startOnPhone().catch(console.error).finally(start);
else start();
