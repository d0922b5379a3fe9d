/*
 * Checks that guesses at one account run out even when each comes from another address in the same
 * IPv6 /64, and that a right sign-in to the guesser's own account gives back only its own try. The
 * owner still gets in from elsewhere.
 */
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import { makeAccount, mayTry, signInWithPassword } from './passwords.ts';

openTestServer();

test('nobody guesses at passwords for long, also not with many addresses and an account of their own', async () => {
  const guesser = (place: number) => `2001:db8:0:7::${place.toString(16)}`;
  const [mine, theirs] = ['eve@mail.example', 'ann@mail.example'];
  await makeAccount('203.0.113.7', 'Ann', theirs, 'tea for two');
  await makeAccount(guesser(0), 'Eve', mine, 'let me in');
  // Stops just short of the limit: one wrong guess more is answered normally, the next is refused.
  for (let place = 1; place < 29; place += 1) mayTry(guesser(place));
  const guess = () => signInWithPassword(guesser(99), theirs, 'tea for one');
  expect(await signInWithPassword(guesser(1), mine, 'let me in')).toHaveProperty('userId');
  expect((await guess()).problem).toContain('not right');
  expect((await guess()).problem).toContain('Too many attempts');
  expect(await signInWithPassword('203.0.113.7', theirs, 'tea for two')).toHaveProperty('userId');
});
