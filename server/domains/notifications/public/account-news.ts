import { all, sql, whenWritten } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import type { PushPayload } from '#shared/records/live-events.ts';
import type { Device } from '../pushing/plan.ts';
import { sendPushes } from '../pushing/sending.ts';

/** What concerns a person's account goes at once to every device where they are signed in, but for the one it is about. */
export function tellDevicesOf(userId: string, butSession: string | undefined, push: PushPayload): void {
  const devices = all<Pick<Device, 'id' | 'platform' | 'token' | 'subscription' | 'callKey'>>(
    sql`select id, platform, token, subscription, callKey from pushDevices
        where userId = ${userId} and active and sessionId is not null and sessionId is not ${butSession}`,
  );
  const apps = devices.filter(({ platform }) => platform === 'desktop').map(({ token }) => token);
  const others = devices.filter(({ platform }) => platform !== 'desktop' && platform !== 'ios_voip');
  if (apps.length > 0) emit({ userIds: [userId], devices: apps }, { type: 'push', push });
  const pushes = others.map((device) => ({ device, push, urgent: true }));
  whenWritten(() => sendPushes(pushes));
}
