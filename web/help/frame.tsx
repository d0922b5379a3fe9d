import { afterStart } from '#web/foundation/first-moments.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const SupportBanner = afterStart(
  onDemand(async () => (await import('./visits/support-banner.tsx')).SupportBanner),
);
/** It would only stand in the way of the page's first second. */
export const IntroLauncher = afterStart(
  onDemand(async () => (await import('./intro/intro-dialog.tsx')).IntroLauncher),
);
