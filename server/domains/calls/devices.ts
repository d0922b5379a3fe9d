/**
 * The devices on which people are in their calls. Each has a key, which stands for its place there and takes the place of the
 * session: a call goes on while the person works in another organization. It ends with the session.
 */

import { type Account, type Member, memberOf } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { get, insert, run, sql } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { Refusal } from '#server/core/refusal.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

export type CallDevice = {
  id: number;
  callId: string;
  membershipId: string;
  userId: string;
  organizationId: string;
  sessionId: string;
  /** `moved`: the person went on with the call on another device. */
  gone: 'moved' | 'left' | null;
};

const KEPT_MS = DAY_MS;

/** Part of a write: somebody is in the call on this device, and on no other one. Answers its key. */
export function addDevice(
  { sessionId }: Account,
  place: Pick<CallDevice, 'callId' | 'membershipId' | 'organizationId'>,
): string {
  // Keys of calls that are long over open nothing.
  run(
    sql`delete from callDevices
        where exists (select 1 from calls where calls.id = callId and endedAt < ${fromNow(-KEPT_MS)})`,
  );
  removeDevices(place.callId, place.membershipId, 'moved');
  const key = newKey();
  insert('callDevices', { ...place, sessionId, keyHash: hashOf(key) });
  return key;
}

/** Part of a write. */
export function removeDevices(callId: string, membershipId: string, why: 'moved' | 'left'): void {
  run(
    sql`update callDevices set gone = ${why}
        where callId = ${callId} and membershipId = ${membershipId} and gone is null`,
  );
}

/** Whether the key is one of the person's own for this call, and they have not left since. */
export const hasBeenOn = (callId: string, membershipId: string, key: string): boolean =>
  get(
    sql`select 1 from callDevices where keyHash = ${hashOf(key)} and callId = ${callId}
          and membershipId = ${membershipId} and gone is not 'left'`,
  ) !== undefined;

/** Whether the person is in the call where they have signed in another time. */
export const isInOnAnotherDevice = (
  callId: string,
  { membershipId, sessionId }: Pick<Member, 'membershipId' | 'sessionId'>,
): boolean =>
  get(
    sql`select 1 from callDevices where callId = ${callId} and membershipId = ${membershipId}
          and gone is null and sessionId <> ${sessionId}`,
  ) !== undefined;

/** Whose device it is, as a member of the call's organization. */
export function memberOn({ sessionId, userId, organizationId }: CallDevice): Member {
  const member = memberOf({ sessionId, userId, organizationId, authenticator: true });
  if (member) return member;
  throw noCall();
}

const noCall = () => new Refusal(403, 'no_call', 'You are no longer in this call.');

/** Also of a device that is not in the call any more, which may still ask what became of it. */
export function deviceOfKey(key: string): CallDevice {
  const device = get<CallDevice>(
    sql`select callDevices.*, userId from callDevices join members on members.id = membershipId
        where keyHash = ${hashOf(key)}`,
  );
  if (!device) throw noCall();
  return device;
}
