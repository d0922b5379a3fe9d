import type { AnswerCard, SibboAction } from '#shared/records/sibbo.ts';
import type { SibboChatRequest } from '#shared/rules/sibbo.ts';
import type { LookupTool } from '#shared/rules/sibbo-lookups.ts';
import type { OnChanged } from '../actions/use-actions.tsx';
import type { AskedWords } from '../own-words.ts';

/** The record that a button stands on. Its id goes along, as another one may have the same name. */
type AskedAbout = NonNullable<SibboChatRequest['about']>;
/** Asks Sibbo, in words that the person then sees as their own. */
export type OnAsk = (asked: AskedWords, about?: AskedAbout) => void;

/** What the card of a look-up gets. */
export type CardProps<Tool extends LookupTool = LookupTool> = {
  card: AnswerCard<Tool>;
  /** All that the answer proposes: an appointment, for example, for which one may choose another time. */
  actions: readonly SibboAction[];
  /** Sibbo is at work, and cannot be asked. */
  busy: boolean;
  onAsk: OnAsk;
  /** One of the actions stands otherwise now. */
  onChanged: OnChanged;
  /** The person goes to another screen. */
  onLeave: () => void;
};
