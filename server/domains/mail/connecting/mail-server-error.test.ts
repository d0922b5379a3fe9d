/*
 * Checks which failures reasonOf blames on the password and which on a busy server: with the same
 * EAUTH, 535 is a refusal, while 454 lies within 400 to 499 and means another time.
 */
import { expect, test } from 'vitest';
import { reasonOf } from './mail-server-error.ts';

const signIn = { authenticationFailed: true };

// A refused password is not tried again for an hour.
test.each([
  ['auth_failed', { ...signIn, serverResponseCode: 'AUTHENTICATIONFAILED', response: 'Invalid credentials' }],
  ['connection_failed', { ...signIn, serverResponseCode: 'UNAVAILABLE' }],
  [
    'connection_failed',
    { ...signIn, serverResponseCode: 'ALERT', response: 'Too many simultaneous connections.' },
  ],
  ['auth_failed', { code: 'EAUTH', responseCode: 535 }],
  ['connection_failed', { code: 'EAUTH', responseCode: 454 }],
])('%s: %o', (reason, failure) => {
  // The fields go onto a real Error because reasonOf reads its message too.
  expect(reasonOf(Object.assign(new Error('It failed'), failure))).toBe(reason);
});
