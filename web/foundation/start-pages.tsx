import { QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { BrowserRouter } from 'react-router';
import { setProduct } from './api.ts';
import { onLumraHost } from './host/lumra-host.ts';
import { startAppearance } from './look/appearance.ts';
import { applyDefaultLook } from './look/default-look.ts';
import { appQueryCache } from './query-cache.ts';
import { startInLanguage } from './start-language.ts';
import { guardDoubleClicks } from './ui/double-click.ts';
import { catchLostFocus } from './ui/lost-focus.ts';
import { ScreenErrorBoundary } from './ui/screen-error-boundary.tsx';
import { ToastProvider } from './ui/toasts.tsx';
import { startLanguage } from './words.ts';

/**
 * What every page begins with: its name, its look, its language, and what its screens stand in. `ready`: what the screens
 * wait for, and not for long.
 */
export function startPages(screens: ReactNode, ready?: Promise<unknown>): void {
  nameProduct();
  markDocument();
  applyDefaultLook();
  startAppearance();
  guardDoubleClicks();
  catchLostFocus();
  // The page is shown meanwhile.
  void startInLanguage(startLanguage());
  if (ready) void ready.finally(() => render(screens));
  else render(screens);
  if (!CSS.supports('field-sizing', 'content')) void growBoxes().catch(console.error);
}

async function growBoxes(): Promise<void> {
  const { growBoxes } = await import('./compose/grow-boxes.ts');
  growBoxes();
}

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

function render(screens: ReactNode): void {
  const element = document.getElementById('root');
  if (!element) throw new Error('The page has no place to render into.');
  // The boundary that catches an error logs it, without what people wrote.
  createRoot(element, { onCaughtError: () => {} }).render(
    <QueryClientProvider client={appQueryCache}>
      {/* Another screen is there sooner when it is drawn in one go; what can wait says so itself. */}
      <BrowserRouter useTransitions={false}>
        <ScreenErrorBoundary>
          <ToastProvider>{screens}</ToastProvider>
        </ScreenErrorBoundary>
      </BrowserRouter>
    </QueryClientProvider>,
  );
}
