/** How a device reaches the sound and the picture of its call. */
import type { Member } from '#server/core/accounts.ts';
import type { CallLiveAccess } from '#shared/records/calls.ts';
import type { CallRow } from './calls.ts';

type Device = {
  /** Of the call. */
  id: string;
  member: Member;
  /** The device's own. */
  key: string;
  /** The phone itself carries the sound. */
  nativeAudio: boolean;
};

export async function liveAccess({ key }: Device): Promise<CallLiveAccess> {
  // From page to page: the server only lets them find each other.
  return { url: '/api/c', token: key };
}

/** For a phone that shares its screen by a connection of its own. */
export async function screenAccess(_call: CallRow, _member: Member): Promise<CallLiveAccess | null> {
  return null;
}
