/*
 * Loads the consent dialog's code through a dynamic import, when needed.
 */
import { onDemand } from '#web/foundation/on-demand.tsx';

export const QimoConsentDialog = onDemand(
  async () => (await import('./qimo-consent-dialog.tsx')).QimoConsentDialog,
);
