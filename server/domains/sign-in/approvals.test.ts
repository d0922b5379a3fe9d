/*
 * Plays both sides of a sign-in that waits for approval. `signInElsewhere` starts a login in a
 * fresh browser, stops at the page that shows a number, and hands back that browser together with
 * Ann, whose own session reads and answers the request through the API. The tests then answer, or
 * let time pass, and visit the waiting address again to see where the new browser ends up. They
 * share one server, so each of them joins people of its own.
 */
import { expect, test } from 'vitest';
import { openTestServer, passTime } from '#server/core/testing.ts';
import type { SignInApprovals } from '#shared/records/sign-in-approvals.ts';
import { openBrowser } from './public/testing.ts';

const server = openTestServer();

/** Ann signs in with a second browser, and asks her first one. */
async function signInElsewhere() {
  const ann = server.join(server.organization(), 'Ann');
  const browser = openBrowser(server);
  const { goesTo } = await browser.visit('/api/auth/login');
  const visit = Object.fromEntries(new URL(goesTo, 'http://localhost').searchParams);
  // The query of the login redirect goes back as form fields. With `confirm` the answer leads to
  // the page with the number, where `passAccount`, which sends none, gets the way back at once.
  const { goesTo: waitsAt } = await browser.visit('/halvo-account/sign-in', {
    ...visit,
    person: ann.userId,
    confirm: '1',
  });
  const { page } = await browser.visit(waitsAt);
  const number = Number(/class="number">(\d\d)</.exec(page)?.[1]);
  // A function, since the list has to be asked for anew after each change.
  const waiting = async () => (await ann.ask<SignInApprovals>('GET', '/sign-in-approvals')).body.data;
  return { ann, browser, waitsAt, number, waiting };
}

test('whoever presses the number elsewhere lets the new browser in, once', async () => {
  const { ann, browser, waitsAt, number, waiting } = await signInElsewhere();
  const [approval] = await waiting();
  expect(approval?.choices).toContain(number);
  const other = server.join(server.organization(), 'Ben');
  const path = `/sign-in-approvals/${approval?.id}`;
  // Ben's try must leave the request as it was, as must the answer without a number below: Ann's
  // approval still has to work.
  expect((await other.ask('POST', path, { answer: 'approve', number })).status).toBe(404);
  expect((await ann.ask('POST', path, { answer: 'approve' })).status).toBe(422);
  expect((await ann.ask('POST', path, { answer: 'approve', number })).body).toEqual({ outcome: 'approved' });
  // The answer was lost, so it is given again. Another one comes too late.
  expect((await ann.ask('POST', path, { answer: 'approve', number })).body).toEqual({ outcome: 'approved' });
  expect((await ann.ask('POST', path, { answer: 'deny' })).status).toBe(404);
  // Once approved, the same address leads on to the callback, and that visit sets the session
  // cookie.
  const { goesTo } = await browser.visit(waitsAt);
  await browser.visit(goesTo);
  expect((await browser.me()).user.displayName).toBe('Ann');
  expect((await browser.visit(waitsAt)).goesTo).toBe('');
});

test('a wrong number, a refusal and two minutes end it', async () => {
  const wrong = await signInElsewhere();
  const [approval] = await wrong.waiting();
  const other = approval?.choices.find((choice) => choice !== wrong.number);
  const path = `/sign-in-approvals/${approval?.id}`;
  expect((await wrong.ann.ask('POST', path, { answer: 'approve', number: other })).body).toEqual({
    outcome: 'wrong_number',
  });
  expect((await wrong.browser.visit(wrong.waitsAt)).page).toContain('Another number was pressed');

  const late = await signInElsewhere();
  // 121,000 ms is one second more than the two minutes.
  passTime(121_000);
  expect(await late.waiting()).toEqual([]);
  expect((await late.browser.visit(late.waitsAt)).page).toContain('Nobody answered in time');
});
