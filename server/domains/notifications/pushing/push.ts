import type { PushPayload } from '#shared/records/live-events.ts';
import type { Device } from './plan.ts';

/** What goes to one device. */
export type Push = {
  device: Pick<Device, 'id' | 'platform' | 'token' | 'subscription' | 'callKey'>;
  push: PushPayload;
  urgent: boolean;
  /** Who calls. */
  caller?: string | undefined;
};

/** What is older than a day is no news, and no call rings longer than a minute. */
const TTL_SECONDS = 24 * 60 * 60;
const CALL_TTL_SECONDS = 60;

/** How long a service keeps it while the device is out of reach. */
export const secondsToLive = ({ data }: PushPayload): number =>
  data?.kind === 'call' ? CALL_TTL_SECONDS : TTL_SECONDS;
