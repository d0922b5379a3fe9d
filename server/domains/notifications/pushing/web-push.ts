/** Takes a push to the push service of a browser, encrypted for it. */
import { generateRequestDetails, type PushSubscription } from 'web-push';
import { postOutside } from '#server/core/outside.ts';
import { settings } from '#server/core/settings.ts';
import { isStandIn, takePush } from '#server/outside/push-service/index.ts';
import { pushKeys } from './keys.ts';
import { type Push, secondsToLive } from './push.ts';

/**
 * Answers the status that `attempt` in sending.ts judges. A subscription that cannot be parsed
 * rejects the promise, which counts there as 0, like a service that did not answer.
 */
export async function pushToBrowser({ device, push, urgent }: Push): Promise<number> {
  // This only encrypts the payload and signs the request. Nothing has been sent until `post` is
  // called below.
  const { endpoint, headers, body } = generateRequestDetails(
    JSON.parse(device.subscription ?? '') as PushSubscription,
    JSON.stringify(push),
    {
      vapidDetails: { subject: `mailto:${settings.appMail.address}`, ...pushKeys() },
      TTL: secondsToLive(push),
      urgency: urgent ? 'high' : 'normal',
    },
  );
  const post = isStandIn(endpoint) ? takePush : postOutside;
  return post(endpoint, { ...headers }, body);
}
