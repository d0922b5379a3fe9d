import { endSession } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { dropPushDevices } from '#server/domains/notifications/public/push-devices.ts';

/** Ends a session. Its open pages connect again, and find out who they belong to now. */
export function leave(sessionId: string): void {
  write(() => {
    dropPushDevices(sessionId);
    endSession(sessionId);
  });
  closeStreamsOf(sessionId);
}
