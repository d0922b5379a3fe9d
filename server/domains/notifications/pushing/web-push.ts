/** Takes pushes to the push services of browsers, encrypted for each browser. */
import { generateRequestDetails, type PushSubscription } from 'web-push';
import { run, sql } from '#server/core/database.ts';
import { note } from '#server/core/no-room.ts';
import { postOutside } from '#server/core/outside.ts';
import { settings } from '#server/core/settings.ts';
import { nextTurn } from '#server/core/turns.ts';
import { isStandIn, takePush } from '#server/outside/push-service/index.ts';
import type { PushPayload } from '#shared/records/live-events.ts';
import { type PushKeys, pushKeys } from './keys.ts';
import type { Device } from './plan.ts';

export type Push = { device: Pick<Device, 'id' | 'subscription'>; push: PushPayload };

/** What is older than a day is no news, and no call rings longer than a minute. */
const TTL_SECONDS = 24 * 60 * 60;
const CALL_TTL_SECONDS = 60;
const RETRY_MS = [5000, 60_000];

const underway = new Set<Promise<void>>();

/** For when the server stops. What waits for another try is not waited for. */
export async function allPushed(): Promise<void> {
  await Promise.all(underway);
}

export function sendToBrowsers(pushes: readonly Push[], urgent = false): void {
  const keys = pushKeys();
  for (const push of pushes) send(push, keys, urgent);
}

function send(push: Push, keys: PushKeys, urgent: boolean, tries = 0): void {
  const sendOnce = async () => {
    const isDone = await attempt(push, keys, urgent);
    const wait = RETRY_MS[tries];
    if (!isDone && wait) setTimeout(() => send(push, keys, urgent, tries + 1), wait).unref();
  };
  const sending = sendOnce().catch(console.error);
  underway.add(sending);
  void sending.finally(() => underway.delete(sending));
}

/** Answers false when another try may help. */
async function attempt({ device, push }: Push, keys: PushKeys, urgent: boolean): Promise<boolean> {
  // Encrypting for a hundred people takes a while, so each takes its turn among the requests.
  await nextTurn();
  const { endpoint, headers, body } = generateRequestDetails(
    JSON.parse(device.subscription ?? '') as PushSubscription,
    JSON.stringify(push),
    {
      vapidDetails: { subject: `mailto:${settings.appMail.address}`, ...keys },
      TTL: push.data?.kind === 'call' ? CALL_TTL_SECONDS : TTL_SECONDS,
      urgency: urgent ? 'high' : 'normal',
    },
  );
  const post = isStandIn(endpoint) ? takePush : postOutside;
  const status = await post(endpoint, { ...headers }, body).catch(() => 0);
  // The browser has unsubscribed, or is gone.
  const isOver = status === 404 || status === 410;
  if (isOver) await note(() => void run(sql`delete from pushDevices where id = ${device.id}`));
  return status !== 0 && status !== 429 && status < 500;
}
