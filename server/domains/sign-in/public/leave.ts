import { endSession } from '#server/core/accounts.ts';
import { all, sql, whenWritten, write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { dropWaysInto } from '#server/core/one-time.ts';
import { dropPushDevices } from '#server/domains/notifications/public/push-devices.ts';

/** Ends a session. Its open pages connect again, and find out who they belong to now. */
export function leave(sessionId: string): void {
  write(() => {
    dropPushDevices(sessionId);
    endSession(sessionId);
  });
  whenWritten(() => closeStreamsOf(sessionId));
}

/** Ends all sessions of the person and whatever would begin another one. `stayIn`: the session in which they go on. */
export function leaveEverywhere(userId: string, stayIn?: string): void {
  write(() => {
    const sessions = all<{ id: string }>(
      sql`select id from sessions where userId = ${userId} and id is not ${stayIn}`,
    );
    for (const { id } of sessions) leave(id);
    dropWaysInto(userId);
  });
}
