import '#web/foundation/look/look.css';
import '#web/foundation/look/fonts.css';
import { askNavigate, varnoDesktop } from '#web/foundation/host.ts';
import { openNews } from '#web/foundation/openers.ts';
import { startPages } from '#web/foundation/start-pages.tsx';
import { AppRoot, fetchPageAlone } from './root/app-root.tsx';
import { fetchAhead } from './routes.tsx';
import { startTitleBarTracking } from './title-bar.ts';

varnoDesktop?.onOpen((path, organizationId) => {
  if (!organizationId || !openNews(path, organizationId)) askNavigate(path);
});
fetchAhead(location.pathname);
fetchPageAlone(location.pathname);
startPages(<AppRoot />);
startTitleBarTracking();
