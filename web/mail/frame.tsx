/** What e-mail gives to the frame. */
import type { FrameParts } from '#web/foundation/feature.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const parts: FrameParts = {
  CallTextSheet: onDemand(async () => (await import('./calling/call-text-sheet.tsx')).CallTextSheet),
  EmailComposeHost: onDemand(
    async () => (await import('./new-email/email-compose-host.tsx')).EmailComposeHost,
  ),
};
