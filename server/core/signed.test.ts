/*
 * Turns the sample code from the API reference into a real function and feeds it headers made by
 * signedHeaders, so that the published check and the server's signing cannot drift apart.
 */
import { createRequire } from 'node:module';
import { expect, test } from 'vitest';
import { signatureSample } from '#shared/vocabulary/api-samples.ts';
import { moveClock } from './clock.ts';
import { signedHeaders } from './signed.ts';

test('the sample that people copy tells our requests from others, and from old ones', () => {
  type Check = (header: string | undefined, rawBody: string, secret: string) => boolean;
  // oxlint-disable-next-line no-implied-eval, no-new-func -- as it stands in the reference
  const load = new Function('require', `${signatureSample}; return isFromHalvoVarno;`) as (
    require: NodeJS.Require,
  ) => Check;
  const isOurs = load(createRequire(import.meta.url));
  const body = '{"id":"1"}';
  const signature = () => signedHeaders('secret', '1', body)['x-halvo-signature'];
  expect(isOurs(signature(), body, 'secret')).toBe(true);
  expect(isOurs(signature(), '{"id":"2"}', 'secret')).toBe(false);
  expect(isOurs(signature(), body, 'other')).toBe(false);
  expect(isOurs('nonsense', body, 'secret')).toBe(false);
  // signature() signs anew at each call, so its time now lies 400 seconds back, past the 300 that
  // isSigned allows.
  moveClock(-400_000);
  expect(isOurs(signature(), body, 'secret')).toBe(false);
});
