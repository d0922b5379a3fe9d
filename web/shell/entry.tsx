import '#web/foundation/look/look.css';
import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { BrowserRouter } from 'react-router';
import { setProduct } from '#web/foundation/api.ts';
import { onLumraHost } from '#web/foundation/host/lumra-host.ts';
import { askNavigate, varnoDesktop } from '#web/foundation/host.ts';
import { startAppearance } from '#web/foundation/look/appearance.ts';
import { openNews } from '#web/foundation/openers.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ScreenErrorBoundary } from '#web/foundation/ui/screen-error-boundary.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { setLanguage, startLanguage } from '#web/foundation/words.ts';
import { applyDefaultLook } from './default-look.ts';
import { AppRoot, fetchPageAlone } from './root/app-root.tsx';
import { fetchAhead } from './routes.tsx';
import { startTitleBarTracking } from './title-bar.ts';

nameProduct();
markDocument();
applyDefaultLook();
startAppearance();
// The page is shown meanwhile, and in the language in use when the words do not come.
setLanguage(startLanguage()).catch(() => {});
varnoDesktop?.onOpen((path, organizationId) => {
  if (!organizationId || !openNews(path, organizationId)) askNavigate(path);
});
startTitleBarTracking();
fetchAhead(location.pathname);
fetchPageAlone(location.pathname);
render();

function nameProduct(): void {
  setProduct('Halvo Varno', 'Varno');
  if (!onLumraHost) return;
  setProduct('Lumra', 'Lumra');
  for (const icon of document.querySelectorAll<HTMLLinkElement>('link[rel~="icon"]')) {
    icon.href = '/img/mark.svg';
    icon.removeAttribute('media');
  }
}

/** The style sheets read these marks. */
function markDocument(): void {
  const { dataset } = document.documentElement;
  dataset.look = 'halvo';
  // Blurred backdrops are slow there.
  if (platformName().includes('Windows')) dataset.blur = 'off';
}

function platformName(): string {
  const { userAgentData, userAgent } = navigator as Navigator & { userAgentData?: { platform: string } };
  return userAgentData?.platform || userAgent;
}

function render(): void {
  const element = document.getElementById('root');
  if (!element) throw new Error('The page has no place to render into.');
  // The boundary that catches an error logs it, without what people wrote.
  createRoot(element, { onCaughtError: () => {} }).render(
    <QueryClientProvider client={appQueryCache}>
      {/* Another screen is there sooner when it is drawn in one go; what can wait says so itself. */}
      <BrowserRouter useTransitions={false}>
        <ScreenErrorBoundary>
          <ToastProvider>
            <AppRoot />
          </ToastProvider>
        </ScreenErrorBoundary>
      </BrowserRouter>
    </QueryClientProvider>,
  );
}
