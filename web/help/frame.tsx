import type { ComponentType } from 'react';
import type { FrameParts } from '#web/foundation/feature.ts';
import { afterStart } from '#web/foundation/first-moments.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useSupportRepMe } from './console/staff/queries.ts';

const AGAIN_MS = 15_000;

/** Nobody may be here unseen because a line broke once. */
async function fetchBanner(): Promise<ComponentType> {
  try {
    return (await import('./visits/support-banner.tsx')).SupportBanner;
  } catch {
    await new Promise((resolve) => {
      setTimeout(resolve, AGAIN_MS);
    });
    return fetchBanner();
  }
}

export const parts: FrameParts = {
  SupportBanner: afterStart(onDemand(fetchBanner)),
  useSupportRepMe,
  // It would only stand in the way of the page's first second.
  IntroLauncher: afterStart(onDemand(async () => (await import('./intro/intro-dialog.tsx')).IntroLauncher)),
};
