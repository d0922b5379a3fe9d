/*
 * Loads the call and text sheet and the e-mail composer through dynamic imports, on demand.
 */
import { onDemand } from '#web/foundation/on-demand.tsx';

export const CallTextSheet = onDemand(
  async () => (await import('./calling/call-text-sheet.tsx')).CallTextSheet,
);
export const EmailComposeHost = onDemand(
  async () => (await import('./new-email/email-compose-host.tsx')).EmailComposeHost,
);
