/**
 * What the presenter does with the slides. Each change takes the same way: it is applied here, told to everyone who follows, and
 * saved for those without a place in the room.
 */
import {
  applyPresentationMessage,
  type PresentationMessage,
  type PresentationState,
} from '#shared/vocabulary/presentation-model.ts';
import { MOST_SLIDE_MARKS } from '#shared/vocabulary/presentations.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { StateSaver } from './state-saver.ts';
import type { Telling } from './telling.ts';

/** While a view moves, others hear of it this often. */
const VIEW_EVERY_MS = 50;

/** How each change is kept: at once, or together with others that come right after it. */
const SAVES: { [Kind in PresentationMessage['t']]?: 'now' | 'soon' } = {
  slide: 'now',
  mark: 'now',
  clear: 'now',
  black: 'soon',
  erase: 'soon',
  view: 'soon',
};

type ChangesOptions = {
  stateOf: () => PresentationState;
  show: (state: PresentationState) => void;
  telling: Telling;
  saver: StateSaver;
  say: ReturnType<typeof useToast>;
};

export function createChanges({ stateOf, show, telling, saver, say }: ChangesOptions) {
  let viewToldAt = Number.NEGATIVE_INFINITY;
  /** The mark for which a slide had no room. */
  let refusedMark: string | null = null;

  /** The server keeps so many on a slide. One more is not drawn anywhere. */
  function hasRoomFor(message: PresentationMessage): boolean {
    if (message.t !== 'ink' && message.t !== 'mark') return true;
    const { id } = message.t === 'ink' ? message : message.mark;
    const { [message.slide]: marks = [] } = stateOf().marks;
    if (marks.length < MOST_SLIDE_MARKS || marks.some((mark) => mark.id === id)) return true;
    if (refusedMark !== id) {
      const text = translate('This slide holds no more marks. Clear it to go on drawing.');
      say(text, 'error', undefined, 'full slide');
    }
    refusedMark = id;
    return false;
  }

  return {
    /**
     * `passing`: part of a gesture that still goes on. The next one takes its place, and it is not saved. What is being drawn
     * shows here by itself.
     */
    present: (message: PresentationMessage, { passing = false } = {}): void => {
      if (!hasRoomFor(message)) return;
      const isFast = message.t === 'ink' || message.t === 'laser';
      if (!isFast && !passing) show(changed(stateOf(), message));
      // Nothing comes after the last word of the laser pointer: lost, its dot would stay on the slide.
      const isLast = message.t === 'laser' && message.x === null;
      telling.tell(message, !isFast || isLast);
      const saves = passing ? undefined : SAVES[message.t];
      if (saves) saver[saves]();
      telling.noteDrawing(message.t === 'ink' || (message.t === 'mark' && passing));
    },

    /** Which part of the slide shows, while somebody still moves it: others hear of it now and then. */
    moveView: (view: PresentationState['view'] | null): void => {
      const message: PresentationMessage = { t: 'view', slide: stateOf().slide, view };
      show(changed(stateOf(), message));
      if (Date.now() - viewToldAt < VIEW_EVERY_MS) return;
      viewToldAt = Date.now();
      telling.tell(message, false);
    },

    /** What everybody may do is part of the state, and reaches them with the whole of it. */
    allow: (part: Pick<PresentationState, 'openMic' | 'copyAllowed'>): void => {
      show({ ...stateOf(), ...part });
      telling.tellState();
      saver.now();
    },
  };
}

/** Of all that is drawn only that on the slide where somebody draws is copied. */
function changed(state: PresentationState, message: PresentationMessage): PresentationState {
  const { marks } = state;
  if (message.t !== 'mark' && message.t !== 'erase' && message.t !== 'clear') {
    return { ...applyPresentationMessage({ ...state, marks: {} }, message), marks };
  }
  const { [message.slide]: its, ...others } = marks;
  const here = { ...state, marks: its ? { [message.slide]: its } : {} };
  const applied = applyPresentationMessage(here, message);
  return { ...applied, marks: { ...others, ...applied.marks } };
}
