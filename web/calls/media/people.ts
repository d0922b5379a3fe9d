/**
 * Everyone in the room as one person each. A phone may join several times: its own sound has a connection that ends in
 * `.audio`, a shared screen one in `.screen`.
 */
import { SCREEN_TRACK_SUFFIX, trackOwnerIdentity } from '#shared/vocabulary/calls.ts';
import type { CallPerson } from '#web/foundation/call-state.ts';
import type { RoomPerson, RoomTrack } from '../public/media-room.ts';

/** The meeting assistant, which is nobody's colleague. */
const ASSISTANT = 'sibbo';

export function peopleIn(people: readonly RoomPerson[], showsVideo: boolean): CallPerson[] {
  const connections = people.filter(({ identity }) => identity !== ASSISTANT);
  return [...Map.groupBy(connections, ({ identity }) => trackOwnerIdentity(identity))].flatMap(
    ([identity, its]) => {
      const page = its.find((one) => one.identity === identity);
      const screen = its.find((one) => one.identity.endsWith(SCREEN_TRACK_SUFFIX));
      const phone = its.find((one) => one !== page && one !== screen);
      const voice = phone ?? page;
      if (!voice) return [];
      const camera = shown(page?.tracks.camera);
      return {
        identity,
        name: page?.name || voice.name,
        isLocal: its.some(({ isLocal }) => isLocal),
        micOn: hasMicOn(voice),
        speaking: voice.isSpeaking,
        held: voice.attributes.hold === '1',
        cameraOn: camera !== null,
        videoSid: camera && (page?.isLocal || showsVideo) ? `${camera.id}:${camera.media?.id ?? ''}` : null,
        screenSid: sidOf(shown(page?.tracks.screen)) ?? sidOf(shown(screen?.tracks.screen)),
      };
    },
  );
}

/** Whoever shows it begins anew with each new one: also when it only arrives now, or comes over a new connection. */
const sidOf = (track: RoomTrack | null): string | null =>
  track?.media ? `${track.id}:${track.media.id}` : null;

const shown = (track: RoomTrack | undefined): RoomTrack | null => (track?.isOn ? track : null);

/** Where the phone itself carries somebody's sound, their page only tells how it stands. */
const hasMicOn = ({ attributes, tracks }: RoomPerson): boolean =>
  attributes.audio === 'app' ? attributes.mic !== '0' : tracks.microphone?.isOn === true;
