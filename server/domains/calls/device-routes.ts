/** The same for a device in a call, by its key: these go on while the person signs in anew or works elsewhere. */
import { keyedRoutes } from '#server/core/keyed-routes.ts';
import type { CallBeat } from '#shared/records/calls.ts';
import { callBeatByKeyRule, holdCallByKeyRule, leaveCallByKeyRule } from '#shared/rules/calls.ts';
import { roomSignalsRule } from '#shared/rules/media-rooms.ts';
import { noteBeat, noteClosing } from './beats.ts';
import { type CallRow, callRow } from './calls.ts';
import { type CallDevice, deviceOfKey, memberOn } from './devices.ts';
import { holdCall, leaveCall } from './life.ts';
import { change, look } from './minding.ts';
import { beatFor, callFor } from './record.ts';
import { openRoomStream, passSignals } from './rooms.ts';

/**
 * The handlers get the device's row as `person`, not a member. A key that matches no row is
 * refused by deviceOfKey with 403, while one that is gone still gets through.
 */
const keyedRoute = keyedRoutes('/api/c', deviceOfKey);

export const deviceRoutes = [
  keyedRoute('GET', '', {}, ({ person }) => callFor(memberOn(person), person.callId)),
  keyedRoute('POST', '/beat', { body: callBeatByKeyRule }, ({ person, body }): CallBeat => {
    const { callId, membershipId, gone } = person;
    const beat = beatFor(callId, membershipId);
    // The call goes on, but not here: only this device hears that it ended, with `left` told as
    // `lost`. No beat is noted, so an old page cannot keep the person in the call.
    if (gone && !beat.ended) return { ...beat, ended: true, reason: gone === 'moved' ? 'moved' : 'lost' };
    if (beat.ended) return beat;
    if (body.isClosing) {
      noteClosing(callId, membershipId);
      // The timer was set before this closing and may rest for up to a minute, so the next end is
      // worked out anew.
      look();
    } else noteBeat(callId, membershipId);
    return beat;
  }),
  keyedRoute('POST', '/leave', { body: leaveCallByKeyRule }, ({ person, body }) =>
    fromDevice(person, (call) => leaveCall(call, person.membershipId, body.hangUp === true)),
  ),
  keyedRoute('POST', '/hold', { body: holdCallByKeyRule }, ({ person, body }) =>
    fromDevice(person, (call) => holdCall(call, person.membershipId, body.on)),
  ),
  keyedRoute('GET', '/signals', {}, ({ person, request }) =>
    openRoomStream(person, request, !isRunning(person)),
  ),
  keyedRoute('POST', '/signals', { body: roomSignalsRule }, ({ person, body }) =>
    passSignals(person, body.to, body.signals),
  ),
];

/**
 * A call without a row gives undefined, which is not null, and so does not count as running.
 */
const isRunning = ({ callId }: CallDevice) => callRow(callId)?.endedAt === null;

/** A device that the person has left behind decides nothing any more. */
function fromDevice(device: CallDevice, work: (call: CallRow) => void): void {
  const call = callRow(device.callId);
  // Otherwise the work is skipped without a refusal. `change` gives it the write that leaveCall
  // and holdCall have to be part of.
  if (call?.endedAt === null && device.gone === null) change(() => work(call));
}
