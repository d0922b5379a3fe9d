/** What guests give to the frame. */
import type { FrameParts } from '#web/foundation/feature.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const parts: FrameParts = {
  GuestHome: onDemand(async () => (await import('./guest-home.tsx')).GuestHome),
};
