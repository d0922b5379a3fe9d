/** How a device reaches the sound and the picture of its call. */
import type { Member } from '#server/core/accounts.ts';
import { hasLiveKit, liveKitToken } from '#server/core/live-kit.ts';
import { settings } from '#server/core/settings.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { CallLiveAccess } from '#shared/records/calls.ts';
import { SCREEN_TRACK_SUFFIX, SOUND_TRACK_SUFFIX } from '#shared/vocabulary/calls.ts';

type Device = {
  /** Of the call. */
  id: string;
  member: Member;
  /** The device's own. */
  key: string;
  /** The phone itself carries the sound. */
  nativeAudio: boolean;
};

export async function liveAccess({ id, member, key, nativeAudio }: Device): Promise<CallLiveAccess> {
  // From page to page: the server only lets them find each other.
  if (!hasLiveKit()) return { url: '/api/c', token: key };
  return {
    url: settings.liveKit.url,
    token: await tokenFor(id, member),
    ...(nativeAudio && { audioToken: await tokenFor(id, member, SOUND_TRACK_SUFFIX) }),
  };
}

/** For a phone, which shares its screen by a connection of its own. */
export async function screenAccess(callId: string, member: Member): Promise<CallLiveAccess | null> {
  if (!hasLiveKit()) return null;
  return { url: settings.liveKit.url, token: await tokenFor(callId, member, SCREEN_TRACK_SUFFIX) };
}

function tokenFor(callId: string, { membershipId, organizationId }: Member, suffix = ''): Promise<string> {
  const name = namedMembers(organizationId, [membershipId])[0]?.name ?? '';
  return liveKitToken({ room: callId, identity: membershipId + suffix, name });
}
