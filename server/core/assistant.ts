/**
 * How an area lets Sibbo look into its records, and do something with them for a person. What people may see and do is the
 * area's to decide, each time anew.
 */
import type { ActionCards, ActionResult, SkippedByAction } from '#shared/records/sibbo.ts';
import type { ActionKind, ActionPayload } from '#shared/rules/sibbo-actions.ts';
import type { LookupArgs, LookupData, LookupTool } from '#shared/rules/sibbo-lookups.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { Permission } from '#shared/vocabulary/membership.ts';
import type { Member } from './accounts.ts';
import { fromNow } from './clock.ts';

/**
 * Finds what the person may see, and changes nothing. A `Refusal` tells the AI engine that there is no answer. `zone`: by whose clocks
 * they asked, and mean days.
 */
export type SibboLookups = {
  readonly [Tool in LookupTool]?: (
    member: Member,
    args: LookupArgs<Tool>,
    zone: string,
  ) => LookupData<Tool> | Promise<LookupData<Tool>>;
};

/** `seen`: what the area wants to know again when the card is pressed, as plain data. */
type Proposal<Kind extends ActionKind, Seen> = { card: ActionCards[Kind]; seen: Seen };

type PressedAction<Kind extends ActionKind, Seen> = Proposal<Kind, Seen> & {
  /** Its e-mails go under this key, so that each goes once. */
  id: string;
  payload: ActionPayload<Kind>;
  /** When Sibbo began to look. It does not know what somebody changed since then. */
  since: string;
};

export type CarriedOut<Before> = {
  result: ActionResult;
  /** Absent where nothing takes it back. */
  undo?: { until: string; before: Before };
};

export type SibboActionOf<Kind extends ActionKind, Seen, Before, Found, Reached> = {
  can?: Permission;
  /**
   * What only a server elsewhere knows, such as a client's name in the CRM. It is asked before the write in which the card is drawn.
   * `earlier`: as for `propose`.
   */
  find?: (member: Member, payload: ActionPayload<Kind>, earlier: Seen | undefined) => Promise<Found>;
  /**
   * All that will happen, for the card. `since`: when Sibbo began to look. `earlier`: what was seen for the card before the person
   * changed its words.
   */
  propose: (
    member: Member,
    payload: ActionPayload<Kind>,
    when: { since: string; earlier?: Seen | undefined; found: Found },
  ) => Proposal<Kind, Seen>;
  /**
   * Gets what `carryOut` needs from elsewhere, and changes nothing there: whatever fails, the card stays as it is and its person may
   * still change it. An action has this or `reach`.
   */
  fetch?: (member: Member, action: PressedAction<Kind, Seen>) => Promise<Reached>;
  /**
   * Before `reach`: whether the other server would still do what the card shows. Where it would not, the card is drawn anew, and its
   * person looks once more.
   */
  stillSo?: (member: Member, action: PressedAction<Kind, Seen>) => Promise<boolean>;
  /**
   * Does its part on a server elsewhere, before `carryOut`: under the action's `id`, so that it happens once, however often it is
   * asked for. Answers nothing where there was nothing to do. After an answer that did not come, nobody knows whether it has
   * happened: the card stays as it is, and its person presses it again.
   */
  reach?: (member: Member, action: PressedAction<Kind, Seen>) => Promise<Reached | undefined>;
  /**
   * Part of the write in which the person presses the card: does what the card shows, and nothing else. After a `Refusal` nothing
   * of it has happened. With the code of an `ActionFailure` it ends the card; any other may pass, and the card stays.
   */
  carryOut: (member: Member, action: PressedAction<Kind, Seen>, reached: Reached) => CarriedOut<Before>;
  /** Part of a write: `carryOut` refused, and what `reach` did elsewhere is not wanted any more. */
  takeBack?: (member: Member, action: PressedAction<Kind, Seen>, reached: Reached) => void;
  /**
   * After `takeBack` or `undo`, where those could not wait for the other server: asks it, and answers what stays there all the same,
   * with a sentence for the person.
   */
  leftElsewhere?: (member: Member, action: PressedAction<Kind, Seen>) => Promise<SkippedByAction[]>;
  /** Takes back elsewhere what `reach` did, before `undo`. After a `Refusal` the card stays done. */
  reachBack?: (member: Member, action: PressedAction<Kind, Seen>) => Promise<void>;
  /** Part of a write. Leaves alone what somebody changed since. */
  undo?: (member: Member, action: PressedAction<Kind, Seen>, before: Before) => ActionResult;
  /** The card while it waits to be pressed, where something that it names has gone since. */
  waiting?: (card: ActionCards[Kind], payload: ActionPayload<Kind>) => ActionCards[Kind];
  /** What changes by itself afterwards, such as how an e-mail stands. `membershipId`: whose card it is. */
  standing?: (action: { id: string; membershipId: string; payload: ActionPayload<Kind> }) => ActionResult;
};

// oxlint-disable-next-line typescript/no-explicit-any -- each kind reads what it has written itself
type AnyActionOf<Kind extends ActionKind> = SibboActionOf<Kind, any, any, any, any>;
export type SibboActions = { readonly [Kind in ActionKind]?: AnyActionOf<Kind> };

/** What most actions answer as their `undo`. `before`: what it needs to know. */
export const undoForADay = <Before>(before: Before): { until: string; before: Before } => ({
  until: fromNow(DAY_MS),
  before,
});

/** Keeps the types of one kind together. */
export const sibboAction = <
  Kind extends ActionKind,
  Seen,
  Before = never,
  Found = undefined,
  Reached = undefined,
>(
  _kind: Kind,
  action: SibboActionOf<Kind, Seen, Before, Found, Reached>,
): AnyActionOf<Kind> => action;
