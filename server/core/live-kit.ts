/** A LiveKit server, where the settings name one: it carries calls of larger teams, and presentations to many. */
import { settings } from './settings.ts';

/** For coming in. Whoever is there gets new ones from the LiveKit server, and whoever was taken out has none for long. */
const TOKEN_LIFE = '10m';

export const hasLiveKit = (): boolean => settings.liveKit.url !== '';

/** The library is large, and most teams never need it. */
const library = () => import('livekit-server-sdk');

/** `voice`: their microphone, and nothing else. */
type Sends = 'all' | 'voice' | 'nothing';
type Joining = {
  room: string;
  identity: string;
  name: string;
  sends?: Sends;
  /** What everybody there may know of them. */
  attributes?: Record<string, string> | undefined;
};

async function rightsOf(sends: Sends) {
  const { TrackSource } = await library();
  return {
    canPublish: sends !== 'nothing',
    ...(sends === 'voice' && { canPublishSources: [TrackSource.MICROPHONE] }),
    canSubscribe: true,
    canPublishData: true,
  };
}

/** Lets somebody into this room, and nowhere else. */
export async function liveKitToken(joining: Joining): Promise<string> {
  const { room, identity, name, sends = 'all', attributes = {} } = joining;
  const { AccessToken } = await library();
  const { key, secret } = settings.liveKit;
  const token = new AccessToken(key, secret, { identity, name, attributes, ttl: TOKEN_LIFE });
  token.addGrant({ room, roomJoin: true, canUpdateOwnMetadata: true, ...(await rightsOf(sends)) });
  return await token.toJwt();
}

async function rooms() {
  const { RoomServiceClient } = await library();
  const { url, key, secret } = settings.liveKit;
  return new RoomServiceClient(url.replace(/^ws/, 'http'), key, secret);
}

/** Nobody waits for it: a room that is empty closes by itself. */
export function closeLiveKitRoom(room: string): void {
  if (!hasLiveKit()) return;
  rooms()
    .then((its) => its.deleteRoom(room))
    .catch((error: unknown) => console.error('A room could not be closed.', error));
}

/** Somebody is out without having left by themselves: their page must not go on listening. */
export function removeFromLiveKitRoom(room: string, identities: readonly string[]): void {
  if (!hasLiveKit()) return;
  for (const identity of identities) {
    rooms()
      .then((its) => its.removeParticipant(room, identity))
      // Most have one connection, and most of those are gone already.
      .catch(() => {});
  }
}

/** Tells everybody in the room something of some of them. Nobody waits for it. */
export function tellInLiveKitRoom(
  room: string,
  identities: readonly string[],
  attributes: Record<string, string>,
): void {
  if (!hasLiveKit()) return;
  for (const identity of identities) {
    rooms()
      .then((its) => its.updateParticipant(room, identity, { attributes }))
      // Not all of them are there.
      .catch(() => {});
  }
}

/** Whether people in the room may speak, by their identities. Fails when one of them could not be told. */
export async function letSpeakInLiveKitRoom(
  room: string,
  maySpeak: (identity: string) => boolean,
): Promise<void> {
  if (!hasLiveKit()) return;
  const its = await rooms();
  const people = (await its.listParticipants(room)).filter(
    ({ identity, permission }) => maySpeak(identity) !== (permission?.canPublish ?? false),
  );
  await Promise.all(
    people.map(async ({ identity }) => {
      const rights = await rightsOf(maySpeak(identity) ? 'voice' : 'nothing');
      await its.updateParticipant(room, identity, { permission: { ...rights, canUpdateMetadata: true } });
    }),
  );
}
