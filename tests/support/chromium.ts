import { execFileSync } from 'node:child_process';

/** Debian's browser, or the one that CHROMIUM names. */
export function chromiumPath(): string {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  return execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim();
}

/**
 * How tests start it. The lists below the address bar are pages of their own, drawn anew for each window: without them a
 * window costs less than half of the processor time. Only the last list of features counts, so Playwright's own stands in
 * it, too.
 */
export const launchOptions = {
  executablePath: chromiumPath(),
  args: [
    `--disable-features=${[
      'WebUIOmniboxPopup',
      'WebUIOmniboxAimPopup',
      'AvoidUnnecessaryBeforeUnloadCheckSync',
      'DestroyProfileOnBrowserClose',
      'HttpsUpgrades',
      'HttpsFirstBalancedModeAutoEnable',
      'LensOverlay',
      'MediaRouter',
      'PaintHolding',
      'SuppressFullscreenFromUnfocusedView',
      'ThirdPartyStoragePartitioning',
      'AvoidCorsURLLoaderRestartOnRedirect',
      'OptimizationHints',
      'NetworkTimeServiceQuerying',
      'AimEnabled',
      'PreconnectToSearch',
      // The made-up phone's pages, of no network, ask a server of this computer.
      'LocalNetworkAccessChecks',
    ].join(',')}`,
  ],
};
