import type { CallState } from '#web/foundation/call-state.ts';

/** The person is there and nobody has come yet. */
export const isWaitingForAnswer = ({ phase, call, people }: CallState): boolean =>
  phase === 'live' &&
  call !== null &&
  call.answeredAt === null &&
  call.endedAt === null &&
  call.people.some(({ state }) => state === 'ringing') &&
  people.every(({ isLocal }) => isLocal);

/** They hear it ring at the other end. */
export const wantsRingback = isWaitingForAnswer;
