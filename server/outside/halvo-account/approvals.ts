/**
 * Before somebody is let in, their account can ask a device on which they are signed in already: the new one shows a
 * number, and they press the same one there. Whoever only knows the password does not get further.
 */
import { randomInt, randomUUID } from 'node:crypto';
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { all, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import type { SignInApproval, SignInOutcome } from '#shared/records/sign-in-approvals.ts';
import type { SignInAnswer } from '#shared/rules/sign-in-approvals.ts';

const LIFE_MS = 2 * 60_000;
const CHOICES = 3;
/** Of one person at a time: nobody is asked again and again. */
const MOST_WAITING = 3;

type Asked = {
  userId: string;
  /** Whether the waiting browser has shown it. */
  authenticator: boolean;
  /** Of the browser that waits, where it has one. */
  sessionId: string | undefined;
  device: string;
  network: string | undefined;
};

export type WaitingSignIn = Asked & {
  approval: SignInApproval;
  number: number;
  state: 'waiting' | SignInOutcome;
  /** What the person pressed. */
  answer?: SignInAnswer;
};

/** By the secret that only the waiting browser knows. It outlives the question, to tell what became of it. */
const asked = oneTimeValues<WaitingSignIn>(2 * LIFE_MS, ({ userId }) => userId);
let waiting: WaitingSignIn[] = [];
const listeners = new Set<(signIn: WaitingSignIn) => void>();

/** Calls with each sign-in that begins to wait. */
export const whenSignInWaits = (listener: (signIn: WaitingSignIn) => void): void =>
  void listeners.add(listener);

const isWaiting = ({ state, approval }: WaitingSignIn) =>
  state === 'waiting' && Date.parse(approval.expiresAt) > nowInMs();

/** Asks the person's other devices. Answers the secret of the browser that waits; nothing where there is nobody to ask. */
export function askOtherDevices(by: Asked): string | undefined {
  const others = all(
    sql`select 1 from sessions where userId = ${by.userId} and id is not ${by.sessionId} limit 1`,
  );
  waiting = waiting.filter(isWaiting);
  const isTooMany = waiting.filter(({ userId }) => userId === by.userId).length >= MOST_WAITING;
  if (others.length === 0 || isTooMany) return undefined;
  const numbers = new Set<number>();
  while (numbers.size < CHOICES) numbers.add(randomInt(10, 100));
  const choices = [...numbers];
  const { device, network } = by;
  const signIn: WaitingSignIn = {
    ...by,
    number: choices[randomInt(CHOICES)] ?? 10,
    state: 'waiting',
    approval: {
      id: randomUUID(),
      device,
      ...(network && { network }),
      choices,
      createdAt: now(),
      expiresAt: fromNow(LIFE_MS),
    },
  };
  waiting.push(signIn);
  tell(signIn);
  for (const listener of listeners) listener(signIn);
  return asked.keep(signIn);
}

const tell = ({ userId }: WaitingSignIn) => emit({ userIds: [userId] }, { type: 'sign_in_approval' });

/** What a browser waits for that brings its secret. */
export function signInOf(
  secret: string,
): { state: WaitingSignIn['state'] | 'ended'; number: number } | undefined {
  const signIn = asked.find(secret);
  if (!signIn) return undefined;
  const { state, number } = signIn;
  return { state: state === 'waiting' && !isWaiting(signIn) ? 'ended' : state, number };
}

/** Who may go on, once. */
export function approvedBy(secret: string): Pick<Asked, 'userId' | 'authenticator'> | undefined {
  if (asked.find(secret)?.state !== 'approved') return undefined;
  return asked.take(secret);
}

type Answering = { userId: string; sessionId: string };

/** The oldest first. Nobody confirms their own sign-in on the device that asks for it. */
export const signInsFor = ({ userId, sessionId }: Answering): WaitingSignIn[] =>
  waiting.filter((signIn) => signIn.userId === userId && signIn.sessionId !== sessionId && isWaiting(signIn));

/** The same, also once it was answered. */
export const askedSignIn = (id: string, { userId, sessionId }: Answering): WaitingSignIn | undefined =>
  waiting.find(
    (signIn) =>
      signIn.approval.id === id &&
      signIn.userId === userId &&
      signIn.sessionId !== sessionId &&
      Date.parse(signIn.approval.expiresAt) > nowInMs(),
  );

/**
 * Whatever it is, it ends the question: nobody tries one number after the other. Whoever did not hear what became of their
 * answer gives the same one again and is told; any other comes too late.
 */
export function answerSignIn(signIn: WaitingSignIn, given: SignInAnswer): SignInOutcome | undefined {
  const { answer, number } = given;
  if (signIn.state !== 'waiting') {
    const isSame = signIn.answer?.answer === answer && signIn.answer.number === number;
    return isSame ? signIn.state : undefined;
  }
  signIn.answer = given;
  const outcome = answer === 'deny' ? 'denied' : number === signIn.number ? 'approved' : 'wrong_number';
  signIn.state = outcome;
  tell(signIn);
  return outcome;
}
