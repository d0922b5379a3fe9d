/** Takes pushes to the push services of browsers and phones, and tries again when one of those has trouble. */
import { run, sql } from '#server/core/database.ts';
import { note } from '#server/core/no-room.ts';
import { nextTurn } from '#server/core/turns.ts';
import { pushByApple } from './phones/apple.ts';
import { pushByGoogle } from './phones/google.ts';
import type { Device } from './plan.ts';
import type { Push } from './push.ts';
import { pushToBrowser } from './web-push.ts';

/** Each answers the service's status: 410 when the device has gone, 0 without an answer. */
const ROADS: Readonly<Record<Device['platform'], (push: Push) => Promise<number>>> = {
  web: pushToBrowser,
  ios: pushByApple,
  ios_voip: pushByApple,
  android: pushByGoogle,
  // They hear it over their live events.
  desktop: async () => 200,
};

const RETRY_MS = [5000, 60_000];

const underway = new Set<Promise<void>>();

/** For when the server stops. What waits for another try is not waited for. */
export async function allPushed(): Promise<void> {
  await Promise.all(underway);
}

export function sendPushes(pushes: readonly Push[]): void {
  for (const push of pushes) send(push);
}

function send(push: Push, tries = 0): void {
  const sendOnce = async () => {
    const isDone = await attempt(push);
    const wait = RETRY_MS[tries];
    if (!isDone && wait) setTimeout(() => send(push, tries + 1), wait).unref();
  };
  const sending = sendOnce().catch(console.error);
  underway.add(sending);
  void sending.finally(() => underway.delete(sending));
}

/** Answers false when another try may help. */
async function attempt(push: Push): Promise<boolean> {
  const { id, platform } = push.device;
  // Encrypting and signing for a hundred people takes a while, so each takes its turn among the requests.
  await nextTurn();
  const status = await ROADS[platform](push).catch(() => 0);
  // The device has unsubscribed, or is gone.
  const isOver = status === 404 || status === 410;
  if (isOver) await note(() => void run(sql`delete from pushDevices where id = ${id}`));
  return status !== 0 && status !== 429 && status < 500;
}
