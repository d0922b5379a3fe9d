/** Gives the tests what acts on calls, without the screens. */
import { calls } from '#web/calls/store/calls.ts';
import { callMarks } from '#web/calls/store/marks.ts';
import { drawings } from '#web/calls/store/media.ts';
import { session } from '#web/calls/store/session.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { keepStreamOpen } from '#web/foundation/live/event-stream.ts';
import { onLiveEvent, takeLiveEvent } from '#web/foundation/live/live-events.ts';

const page = {
  calls,
  callStore,
  callMarks,
  // A function reads session.media at the moment of the call; a plain value would stay what it was
  // when the page loaded.
  media: () => session.media,
  /** What came as data, with its sender. */
  heard: [] as string[],
};
declare global {
  interface Window {
    inCall: typeof page;
  }
}
window.inCall = page;

/**
 * The original is taken out before it is replaced, so the new function can still call it without
 * calling itself.
 */
const { take } = drawings;
drawings.take = (from, bytes) => {
  take(from, bytes);
  const person = callStore.get().people.find(({ identity }) => identity === from);
  // An entry reads like "Ann: hello". A sender who is not among the people shows up as
  // "undefined".
  page.heard.push(`${person?.name}: ${new TextDecoder().decode(bytes)}`);
};

onLiveEvent(calls.handleEvent);
keepStreamOpen({
  onStatus: () => {},
  onOpen: () => {},
  onPlace: () => {},
  onMissed: () => {},
  onDoubt: () => {},
  onEvent: (text) => takeLiveEvent(JSON.parse(text), () => {}),
});
