import type { FrameParts } from '#web/foundation/feature.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const parts: FrameParts = {
  QimoConsentDialog: onDemand(async () => (await import('./qimo-consent-dialog.tsx')).QimoConsentDialog),
};
