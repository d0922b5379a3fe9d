import type { CrmCard } from '../rules/crm.ts';
import type { QuickReplyKind, QuickReplyPlace, QuickReplySource } from '../vocabulary/quick-replies.ts';
import type { ChatGif } from './chat.ts';

/** One suggested answer. What it has besides depends on its kind. */
export type QuickReply = {
  kind: QuickReplyKind;
  ref: string;
  /** Of everything but reactions and GIFs: what it puts into the box. */
  text?: string;
  emoji?: string;
  gif?: ChatGif;
  /** Of saved replies and records. */
  name?: string;
  /** The person's own saved reply, not the team's. */
  mine?: boolean;
  /** A record of the CRM, and what lets the person send it. */
  card?: CrmCard;
  cardToken?: string;
};

/** GET /quick-replies: at most three, for one message. */
export type QuickReplySet = {
  /** Null where there is nothing to tell of later. */
  id: string | null;
  place: QuickReplyPlace;
  items: QuickReply[];
  /** The person is asked whether they want their usual replies suggested. */
  offer: boolean;
  /** They send this so often that they may want to keep it. `ref`: two characters, then the id. */
  save: { ref: string; text: string; uses: number } | null;
};

/** GET /quick-replies/prefs, and what changes of them answer. */
export type QuickReplyPrefs = {
  /** The organization has them switched on. */
  available: boolean;
  /** The person wants them above the box. */
  strip: boolean;
  /** Whether they want their own usual replies among them; null: nobody has asked them yet. */
  usual: 'yes' | 'no' | null;
};

/** GET /quick-replies/report: what the whole team did with them, and nobody's own use. */
export type QuickReplyReport = {
  /** How far back it looks. */
  days: number;
  /** Who saw any. */
  people: number;
  places: { place: QuickReplyPlace; shown: number; used: number; dismissed: number }[];
  /** `asIs`, `light`, `rewritten`: how much of a text was changed before it was sent. */
  kinds: {
    kind: QuickReplySource;
    shown: number;
    taken: number;
    asIs: number;
    light: number;
    rewritten: number;
  }[];
};
