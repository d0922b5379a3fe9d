/** Who follows, and what goes between them and the presenter: hands, voices, words, and the slides to take along. */
import type { NamedPerson } from '#shared/records/people.ts';
import { presenterIdentity } from '#shared/vocabulary/presentations.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { createStore, type Readable, type Store } from '#web/foundation/store.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { ListenRoom } from '#web/meetings/public/listening.ts';
import type { LiveRoom, LiveRoomOptions, LiveViewer, MeetingChatLine } from '../live/live-room.ts';
import { addChatLine, cleanChatText } from '../live/meeting-chat.ts';
import { letSpeak, nudge, readPeople } from '../queries.ts';

export type Audience = {
  /** Everyone who was invited by name. */
  people: readonly NamedPerson[];
  /** Everyone who is in the room. */
  viewers: readonly LiveViewer[];
  /** Whose hand is up, by their identities: whoever raised it first is the first. */
  hands: readonly string[];
  /** Who was reminded a moment ago, by their membership ids. */
  nudged: ReadonlySet<string>;
  lines: readonly MeetingChatLine[];
  /** Lines that came while the presenter did not see them. */
  unread: number;
  micIsOn: boolean;
  micIsBusy: boolean;
};

type AudienceOptions = {
  /** The presentation's id, while it runs. */
  idOf: () => string | undefined;
  say: ReturnType<typeof useToast>;
};

/** Whoever presents has to know soon that nobody sees their next slide. */
const ANSWER_WITHIN_MS = 4000;
const NUDGED_MS = 120_000;
const NO_WORDS = { text: '' };

/** What the server says, or a text of ours where it said nothing. */
const reasonOr = (error: unknown, text: string) => (error instanceof ApiError ? error.message : text);

export function createAudience({ idOf, say }: AudienceOptions) {
  const store = createStore<Audience>({
    people: [],
    viewers: [],
    hands: [],
    nudged: new Set(),
    lines: [],
    unread: 0,
    micIsOn: false,
    micIsBusy: false,
  });
  const change = (part: Partial<Audience>) => store.set((old) => ({ ...old, ...part }));
  const timers = new Set<ReturnType<typeof setTimeout>>();
  let room: LiveRoom | null = null;
  let isReleased = false;
  /** How many places on the screen show the chat. */
  let chatsInSight = 0;

  function takeViewers(viewers: LiveViewer[]): void {
    const { hands: before } = store.get();
    const up = viewers.filter(({ hand }) => hand);
    const still = before.filter((identity) => up.some((viewer) => viewer.identity === identity));
    const raised = up.filter(({ identity }) => !before.includes(identity));
    for (const { name } of raised) {
      say(translate('Hand raised: {name}', { name: name || translate('Guest') }));
    }
    change({ viewers, hands: [...still, ...raised.map(({ identity }) => identity)] });
  }

  function addLine(line: MeetingChatLine, isNews: boolean): void {
    const { lines: before, unread } = store.get();
    const lines = addChatLine(before, line);
    if (lines !== before) change({ lines, unread: isNews && chatsInSight === 0 ? unread + 1 : unread });
  }

  const setNudged = (membershipId: string, isNudged: boolean) => {
    const nudged = new Set(store.get().nudged);
    if (isNudged) nudged.add(membershipId);
    else nudged.delete(membershipId);
    change({ nudged });
  };

  /** Nothing counts any more once the presenter has left. */
  const during =
    <Value>(take: (value: Value) => void) =>
    (value: Value) => {
      if (!isReleased) take(value);
    };

  /** What the presenter began to write. It is there again when the page was loaded anew. */
  const words = (): Store<{ text: string }> => unsentStore(`presenting.${idOf() ?? ''}`, NO_WORDS);

  return {
    store: store as Readable<Audience>,
    /** For `connectLive`. */
    events: {
      onParticipants: during(takeViewers),
      onChat: during((line) => addLine(line, true)),
    } satisfies Partial<LiveRoomOptions>,
    enter: (joined: LiveRoom) => {
      room = joined;
    },
    /** The room is lost: whoever is there cannot be told any more. */
    leave: () => {
      room = null;
      if (!isReleased) change({ viewers: [], hands: [], micIsOn: false, micIsBusy: false });
    },
    release: () => {
      isReleased = true;
      room = null;
      for (const timer of timers) clearTimeout(timer);
    },

    /** Answers whether the server could be reached. What fails is asked again soon. */
    loadPeople: async (): Promise<boolean> => {
      const id = idOf();
      if (!id) return true;
      try {
        const { people } = await readPeople(id, ANSWER_WITHIN_MS);
        if (!isReleased) change({ people });
        return true;
      } catch (error) {
        return wasRefused(error);
      }
    },
    /** Reminds somebody who has not come. */
    nudge: async ({ membershipId, name }: NamedPerson): Promise<void> => {
      const id = idOf();
      if (!id || store.get().nudged.has(membershipId)) return;
      setNudged(membershipId, true);
      const allowAgain = () => setNudged(membershipId, false);
      try {
        await nudge(id, membershipId);
        say(translate('Nudged {name}', { name }));
      } catch (error) {
        if (!(error instanceof ApiError && error.status === 429)) {
          allowAgain();
          say(reasonOr(error, translate('The reminder was not sent. Try again.')), 'error');
          return;
        }
        say(translate('They were nudged a moment ago. Wait two minutes.'), 'error');
      }
      timers.add(setTimeout(allowAgain, NUDGED_MS));
    },
    /** The room itself tells what comes of it. */
    letSpeak: async (identity: string, isAllowed: boolean): Promise<void> => {
      const id = idOf();
      if (!id) return;
      await letSpeak(id, identity, isAllowed).catch((error: unknown) =>
        say(reasonOr(error, translate('That could not be changed. Try again.')), 'error'),
      );
    },

    turnMic: async (): Promise<void> => {
      const its = room;
      if (!its || store.get().micIsBusy) return;
      change({ micIsBusy: true });
      await its
        .setMic(!its.micOn())
        .catch(() =>
          say(translate('The microphone could not be turned on. Check that this site may use it.'), 'error'),
        );
      if (room === its) change({ micIsBusy: false, micIsOn: its.micOn() });
    },
    /** What Sibbo hears, and how it speaks to everybody. Null while there is no room. */
    listenRoom: (): ListenRoom | null =>
      room && { tracks: room.listenTracks, publishSound: room.publishSound },
    /** How loud the presenter speaks, from 0 to 1. */
    level: (): number => room?.level() ?? 0,

    words,
    /** It is over, and nobody reads them any more. */
    forgetWords: () => words().set(NO_WORDS),
    /** Sends what was written. It stays where it is while there is nobody to read it. */
    sendWords: (): void => {
      const written = words();
      const text = cleanChatText(written.get().text);
      if (!room || text === '') return;
      room.sendChat(text);
      const id = Date.now().toString(36) + Math.random().toString(36).slice(2, 8);
      addLine({ id, from: presenterIdentity, name: translate('You'), text, at: Date.now() }, false);
      written.set(NO_WORDS);
    },
    /** The chat is in sight now. Answers what tells that it is not any more. */
    seeChat: (): (() => void) => {
      chatsInSight += 1;
      change({ unread: 0 });
      return () => {
        chatsInSight -= 1;
      };
    },

    /** Lets one of them take the marked-up slides along. */
    sendCopyTo: (identity: string): void => {
      if (!room) return;
      room.publishTo({ t: 'copy', allowed: true }, [identity]);
      say(translate('Sent'));
    },
    sendCopyToAll: (): void => {
      if (!room) return;
      room.publish({ t: 'copy', allowed: true }, true);
      say(translate('Sent to everyone here now.'));
    },
  };
}
