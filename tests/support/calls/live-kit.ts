/**
 * Stands in for a LiveKit server, whose program cannot be had here: the real client talks to it. Its messages go to one more
 * page of the browser, which takes in everybody's sound and picture and passes them on.
 */
import {
  DataPacket,
  DisconnectReason,
  LeaveRequest_Action,
  ParticipantInfo,
  ParticipantInfo_State,
  ParticipantPermission,
  SignalRequest,
  SignalResponse,
  SignalTarget,
  TrackInfo,
} from '@livekit/protocol';
import type { Browser, BrowserContext, Page, WebSocketRoute } from '@playwright/test';
import { TokenVerifier } from 'livekit-server-sdk';
import { passOn, type Relay } from './live-kit-relay.ts';

/**
 * The key and the secret check the tokens in `openLiveKit`. The host in `url` also stands in the
 * pattern of `serve`, so the two change together.
 */
export const LIVE_KIT = {
  url: 'ws://livekit.example',
  key: 'devkey',
  secret: 'a secret of 32 letters at least.',
};

/**
 * The page keeps a place of its own with the connections. The two belong together by `sid` alone.
 */
type Place = { sid: string; room: string; info: ParticipantInfo; line: WebSocketRoute };
type Message = ConstructorParameters<typeof SignalResponse>[0];

/**
 * Signals are answered here, while sound, picture and data run through the page. `take` lets a
 * person in, `hear` handles what their client says, `toServer` brings news from the page, and
 * `leave` clears up on both sides.
 */
export async function openLiveKit(browser: Browser) {
  const page: Page = await browser.newPage();
  const places = new Map<string, Place>();
  const verifier = new TokenVerifier(LIVE_KIT.key, LIVE_KIT.secret);
  // People and tracks share it, so the first person is `PA_1` and their first track may be `TR_2`.
  let count = 0;

  const tell = ({ line }: Place, message: NonNullable<Message>['message']) =>
    line.send(Buffer.from(new SignalResponse({ message }).toBinary()));
  const others = ({ room, sid }: Place) =>
    [...places.values()].filter((place) => place.room === room && place.sid !== sid);
  const tellOf = (place: Place, alsoSelf = false) => {
    const hearers = alsoSelf ? [place, ...others(place)] : others(place);
    for (const hearer of hearers) {
      tell(hearer, { case: 'update', value: { participants: [place.info] } });
    }
  };
  // Errors are swallowed, since the page may be closed while work is still on its way. If
  // something fails in there, it only shows in what does not arrive.
  const relay = (work: Relay) => page.evaluate((work) => window.relay(work), work).catch(() => {});

  // Exposed before `passOn` runs, which calls it. News about somebody who has left is ignored.
  await page.exposeFunction('toServer', (sid: string, news: Record<string, never>) => {
    const place = places.get(sid);
    if (!place) return;
    const { answer, id, offer, candidate, target, ended, data, speaking, active } = news;
    if (answer) tell(place, { case: 'answer', value: { type: 'answer', sdp: answer, id } });
    if (offer) tell(place, { case: 'offer', value: { type: 'offer', sdp: offer } });
    if (candidate) {
      const to = target === 'pub' ? SignalTarget.PUBLISHER : SignalTarget.SUBSCRIBER;
      tell(place, { case: 'trickle', value: { candidateInit: candidate, target: to } });
    }
    // Comes once the person's data channel is open. Until then the others see them as joined only.
    if (active) {
      place.info.state = ParticipantInfo_State.ACTIVE;
      tellOf(place);
    }
    if (speaking) {
      for (const hearer of [place, ...others(place)]) {
        tell(hearer, {
          case: 'speakersChanged',
          value: { speakers: [{ sid, active: true, level: 1 }] },
        });
      }
    }
    // `ended` is the name from `addTrack`, which is the `sid` of the track.
    if (ended) {
      place.info.tracks = place.info.tracks.filter((track) => track.sid !== ended);
      tellOf(place);
    }
    if (data) {
      const packet = DataPacket.fromBinary(Buffer.from(data, 'base64'));
      // The client names them where it did when that was the only kind of data.
      const to = packet.value.case === 'user' ? packet.value.value.destinationIdentities : [];
      // The sender is filled in here from the place, whatever the packet said.
      packet.participantIdentity = place.info.identity;
      const bytes = Buffer.from(packet.toBinary()).toString('base64');
      for (const hearer of others(place)) {
        // An empty list means everybody else in the room. With `to` naming only B, a packet from A
        // goes to B and not to C. Packets of other kinds than `user` go to everybody.
        if (to.length === 0 || to.includes(hearer.info.identity))
          void relay({ do: 'data', sid: hearer.sid, bytes });
      }
    }
  });
  await page.evaluate(passOn);

  async function take(line: WebSocketRoute): Promise<void> {
    const token = new URL(line.url()).searchParams.get('access_token') ?? '';
    // If the token does not hold, this throws before there is a place, and `serve` logs the error.
    const { sub: identity = '', name, video } = await verifier.verify(token);
    const room = video?.room ?? '';
    // One identity is in a room only once. The older one is told why and leaves before the new
    // place exists, so the newcomer neither finds it among the others nor hears of its going.
    const twin = [...places.values()].find(
      (place) => place.room === room && place.info.identity === identity,
    );
    if (twin) {
      const reason = DisconnectReason.DUPLICATE_IDENTITY;
      tell(twin, { case: 'leave', value: { reason, action: LeaveRequest_Action.DISCONNECT } });
      leave(twin);
    }
    const sid = `PA_${++count}`;
    const permission = new ParticipantPermission({
      canPublish: true,
      canPublishData: true,
      canSubscribe: true,
      canUpdateMetadata: true,
    });
    // The same object serves as long as the person is there. It is changed in place, so every
    // later `join` or `update` carries its present state.
    const info = new ParticipantInfo({
      sid,
      identity,
      name,
      permission,
      state: ParticipantInfo_State.JOINED,
    });
    const place = { sid, room, info, line };
    places.set(sid, place);
    const join = {
      room: { sid: `RM_${room}`, name: room },
      participant: info,
      otherParticipants: others(place).map((other) => other.info),
      subscriberPrimary: true,
      serverInfo: { version: '1.9.0', protocol: 15 },
    };
    // The client gets its `join` before the page starts connecting at the end of this function, so
    // no offer can come ahead of it.
    tell(place, { case: 'join', value: join });
    tellOf(place);
    line.onMessage((message) => hear(place, SignalRequest.fromBinary(message as Buffer)));
    line.onClose(() => leave(place));
    await relay({ do: 'join', sid, room });
  }

  function hear(place: Place, { message }: SignalRequest): void {
    const { sid, info } = place;
    if (message.case === 'offer')
      void relay({ do: 'offer', sid, sdp: message.value.sdp, id: message.value.id });
    if (message.case === 'answer') void relay({ do: 'answer', sid, sdp: message.value.sdp });
    if (message.case === 'trickle') {
      const target = message.value.target === SignalTarget.PUBLISHER ? 'pub' : 'sub';
      void relay({ do: 'candidate', sid, target, candidate: message.value.candidateInit });
    }
    // The client knows its track by `cid` only, and the reply tells it the new `sid`. The page
    // learns the pair, too, before the offer with the track follows. As the track is in `info`,
    // those who join later hear of it as well.
    if (message.case === 'addTrack') {
      const { cid, name, type, source, width, height } = message.value;
      const track = new TrackInfo({ sid: `TR_${++count}`, name, type, source, width, height });
      info.tracks.push(track);
      void relay({ do: 'name', sid, cid, track: track.sid });
      tell(place, { case: 'trackPublished', value: { cid, track } });
      tellOf(place);
    }
    if (message.case === 'mute') {
      const { sid: muted, muted: isMuted } = message.value;
      // Only the mark changes. What the page passes on stays as it is.
      for (const track of info.tracks) if (track.sid === muted) track.muted = isMuted;
      tellOf(place);
    }
    if (message.case === 'updateMetadata') {
      // New attributes are merged into the old ones: `a` stays when only `b` is sent. The sender
      // gets this update, too.
      Object.assign(info.attributes, message.value.attributes);
      tellOf(place, true);
    }
    if (message.case === 'leave') leave(place);
  }

  // May be called more than once for the same person, by their message, by the closed line or by a
  // twin. Only the first call finds the place and tells the others and the page.
  function leave(place: Place): void {
    if (!places.delete(place.sid)) return;
    place.info.state = ParticipantInfo_State.DISCONNECTED;
    tellOf(place);
    void relay({ do: 'leave', sid: place.sid });
  }

  return {
    /** Pages of this context find it at its address. */
    serve: (context: BrowserContext) =>
      context.routeWebSocket(
        /^ws:\/\/livekit\.example\/rtc\?/,
        (line) => void take(line).catch(console.error),
      ),
    // The page came from `browser.newPage`, so its context closes with it.
    close: () => page.close(),
  };
}
