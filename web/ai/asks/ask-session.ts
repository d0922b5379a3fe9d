/**
 * One talk with Halvo Qimo about tickets, from the first words to Undo. It lives as long as its dialog; what it changed can
 * still be taken back afterwards.
 */
import type {
  AskOption,
  AskStep,
  AskTicketList,
  QimoAskAnswer,
  ReplyBatch,
} from '#shared/records/qimo-asks.ts';
import type { SkippedTicket, TicketListItem } from '#shared/records/tickets.ts';
import type { AskOutcome } from '#shared/rules/qimo-asks.ts';
import { ASK_LIMITS } from '#shared/vocabulary/qimo-asks.ts';
import type { TicketListView } from '#shared/vocabulary/tickets.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { askQimoConsent } from '#web/foundation/qimo-consent.ts';
import { askOnce, NO_ATTEMPTS } from '#web/foundation/send-once.ts';
import { createStore, type Readable } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import type { SeenTickets } from '#web/tickets/public/bulk.ts';
import { isNonReplyStep } from './bulk-requests.ts';
import { askTicketCount, describeDoneSteps } from './phrases.ts';
import { findAskTickets, postAsk, postOutcome } from './queries.ts';
import { loadRecentAsks, rememberAsk } from './recent-asks.ts';
import {
  type DraftInWay,
  newRunKeys,
  type RunKeys,
  runOptionSteps,
  takeBack,
  type Undo,
} from './run-steps.ts';

export type AskPlace = {
  /** The inbox view that it was opened from. */
  view: TicketListView | null;
  ticket: { id: string; number: number } | null;
  /** Those that the person picked in the inbox. */
  picked: readonly string[];
};

/**
 * With `list` and `error` both null the tickets are still being looked for. A list means they were
 * found, an error that looking failed.
 */
export type Chosen = { option: AskOption; list: AskTicketList | null; error: unknown };

/** What the dialog shows after a change. */
export type AskResult = {
  /**
   * Empty when there is nothing to tell in one sentence, as after a change whose answer was lost.
   */
  said: string;
  /** One for each group that was sorted. */
  lines: string[];
  skipped: SkippedTicket[];
  /**
   * Null when there is nothing to take back, or when it has been taken back.
   */
  undo: Undo | null;
  /** The ticket that got a draft. */
  draft: string | null;
  batch: ReplyBatch | null;
  /** It failed before all was done. */
  isCutShort: boolean;
  /** For the offers to do the same from now on. */
  done: { option: AskOption; ids: string[] }[];
};

export type AskState = {
  /**
   * The last three exchanges at most, oldest first. They are sent along with the next words.
   */
  history: readonly { said: string; understood: string }[];
  answer: QimoAskAnswer | null;
  isAsking: boolean;
  askError: unknown;
  chosen: Chosen | null;
  /**
   * Holds the ids that are left out, not those that are in, so tickets start out ticked. In a
   * sorted inbox the one set serves all groups.
   */
  unticked: ReadonlySet<string>;
  /** Of a sorted inbox. */
  groups: ReadonlySet<number>;
  result: AskResult | null;
  /**
   * True while tickets are changed or put back. Until it is false, asking, picking, ticking and
   * applying do nothing.
   */
  isBusy: boolean;
  applyError: unknown;
  draftInWay: DraftInWay | null;
  recent: readonly string[];
  /** It is still about what the person picked. */
  isPicked: boolean;
};

export type AskSession = ReturnType<typeof createAskSession>;

/**
 * `of` spells out the steps and ticket ids that the keys were made for.
 */
type Attempt = { of: string; keys: RunKeys };

/**
 * Makes the state and the methods that change it. The screen follows the store; the variables
 * beside it steer the requests and cause no render. The usual path is `ask`, then `pickAskOption`,
 * then `applyChosenOption`, then `undoAskChanges`; a sorted inbox skips the pick and uses
 * `applySortGroups`.
 */
export function createAskSession(place: AskPlace, membershipId: string, zone: string | null) {
  const store = createStore<AskState>({
    history: [],
    answer: null,
    isAsking: false,
    askError: null,
    chosen: null,
    unticked: new Set(),
    groups: new Set(),
    result: null,
    isBusy: false,
    applyError: null,
    draftInWay: null,
    recent: loadRecentAsks(membershipId),
    isPicked: place.picked.length > 0,
  });
  const change = (part: Partial<AskState>) => store.set((old) => ({ ...old, ...part }));
  /** The tickets that the talk is about so far. */
  let previous: readonly string[] = place.picked;
  // What became of the latest answer, for reporting. Null before the first answer, after starting
  // over, and for an answer without an `ask`; reports are then dropped.
  let outcome: AskOutcome | null = null;
  const asked = createStore(NO_ATTEMPTS);
  /** Whoever starts over wants no answer to what they said before. */
  let talk = 0;
  /** For changes whose answers never came: the next try is the same. */
  let attempts: Attempt[] = [];

  // Keeps the first ids up to the limit; the rest are not sent with the next words.
  const about = (ids: readonly string[]) => {
    previous = ids.slice(0, ASK_LIMITS.tickets);
  };
  const report = (part: Partial<AskOutcome>) => {
    if (!outcome) return;
    // Listing an option again after it was applied must not take back "applied". If A was applied
    // and A is picked again, it stays "applied"; if B is picked, it becomes "listed" with B.
    const wasApplied = outcome.how === 'applied' && part.how === 'listed' && part.took === outcome.took;
    outcome = { ...outcome, ...part, ...(wasApplied && { how: 'applied' }) };
    postOutcome(outcome);
  };
  const keysFor = (option: AskOption, tickets: readonly TicketListItem[]): RunKeys => {
    // A second try with the same steps on the same tickets in the same order gets the same keys.
    // Untick one ticket and it counts as another change, with new keys.
    const of = JSON.stringify([option.steps, tickets.map(({ id }) => id)]);
    const known = attempts.find((attempt) => attempt.of === of);
    if (known) return known.keys;
    const keys = newRunKeys(option);
    attempts.push({ of, keys });
    return keys;
  };

  /** `onAnswer`: the words have arrived. */
  async function ask(instruction: string, onAnswer: () => void): Promise<void> {
    const text = instruction.trim();
    const { isAsking, isBusy, history, isPicked } = store.get();
    if (text === '' || isAsking || isBusy) return;
    // Kept to compare after the wait: `startOver` raises `talk`, and then neither the answer nor
    // the error belongs to this talk any more.
    const current = talk;
    // Must come before the new answer, which replaces `outcome`: it is the earlier answer that was
    // followed up.
    if (history.length > 0) report({ followed: true });
    // `answer` is left in place, so the earlier one comes back on the screen if this ask fails.
    // The choice made from it does not.
    change({
      isAsking: true,
      askError: null,
      chosen: null,
      result: null,
      applyError: null,
      draftInWay: null,
    });
    const words = {
      instruction: text,
      history: [...history],
      previous: [...previous],
      view: place.view,
      picked: isPicked && previous.length > 0,
      ticket: place.ticket?.id ?? null,
      zone,
    };
    try {
      const answer = await askOnce(asked, words, postAsk);
      if (talk !== current) return;
      change({ isAsking: false });
      onAnswer();
      takeAskAnswer(answer, text);
    } catch (error) {
      if (talk !== current) return;
      change({ isAsking: false, askError: error });
      // `isAsking` is already false here, so the retry passes the check at the top of `ask`.
      askQimoConsent(error, () => void ask(text, onAnswer));
    }
  }

  function takeAskAnswer(answer: QimoAskAnswer, text: string): void {
    const { kind, say, options, lists = [] } = answer;
    // A new answer starts a new report. Help shows its starters and not its options, so it counts
    // none as shown.
    outcome = answer.ask
      ? {
          ask: answer.ask,
          shown: kind === 'help' ? 0 : options.length,
          took: null,
          how: null,
          groups: null,
          undone: false,
          followed: false,
          starter: false,
        }
      : null;
    const [first] = options;
    // An option without steps only finds tickets, so showing it is all there is to do and it is
    // reported as taken at once. Otherwise the report goes out with nothing taken yet.
    const isFound = kind === 'do' && first?.steps.length === 0;
    report(isFound ? { took: first.from, how: 'listed' } : {});
    // For `do` the label of the first option says what was understood, for other kinds the spoken
    // answer does.
    const understood = (kind === 'do' && first ? first.label : say).slice(0, 300);
    change({
      answer,
      recent: rememberAsk(membershipId, text.slice(0, 200)),
      history: [...store.get().history, { said: text.slice(0, 500), understood }].slice(-3),
    });
    // The first option of a `do` answer is picked without a click. It is silent because the report
    // above covers it, and a list that came with the answer saves looking for the tickets.
    if (kind === 'do' && first) void pickAskOption(first, { list: answer.first ?? null, isSilent: true });
    if (kind !== 'sort') return;
    // All groups start ticked: three options give 0, 1 and 2. These numbers are places in
    // `options`, and `lists` is read by the same ones.
    change({ groups: new Set(options.keys()), unticked: new Set(), isPicked: false });
    about(lists.flatMap(({ tickets }) => tickets.map(({ id }) => id)));
  }

  // `list` is for tickets that are already known, `staysPicked` keeps the mark that the talk is
  // about picked tickets, and `isSilent` leaves out the report.
  type Picking = { list?: AskTicketList | null; staysPicked?: boolean; isSilent?: boolean };

  async function pickAskOption(
    option: AskOption,
    { list = null, staysPicked = false, isSilent = false }: Picking = {},
  ): Promise<void> {
    const { answer, isPicked, isBusy } = store.get();
    if (isBusy) return;
    if (!isSilent) {
      // Starters are known by being the same object as in the answer. An option whose `from` is
      // null, such as the one for picked tickets, did not come from an answer and is not reported
      // as taken.
      if (answer?.starters.includes(option)) report({ starter: true });
      else if (option.from !== null) report({ took: option.from, how: 'listed' });
    }
    // A new pick is a new wish: applying it gets fresh keys, even if the same steps ran on the
    // same tickets before.
    attempts = [];
    change({
      chosen: { option, list, error: null },
      unticked: new Set(),
      result: null,
      applyError: null,
      draftInWay: null,
      isPicked: staysPicked && isPicked,
    });
    if (list) {
      about(list.tickets.map(({ id }) => id));
      return;
    }
    // If another option was picked during the search, this one's tickets or error must not replace
    // it.
    const isChosen = () => store.get().chosen?.option === option;
    try {
      const found = await findAskTickets(option);
      if (!isChosen()) return;
      change({ chosen: { option, list: found, error: null } });
      about(found.tickets.map(({ id }) => id));
    } catch (error) {
      if (!isChosen()) return;
      change({ chosen: { option, list: null, error } });
      // Silent the second time, since the pick was reported before the search.
      askQimoConsent(error, () => void pickAskOption(option, { staysPicked, isSilent: true }));
    }
  }

  /** One of the steps that are offered for tickets that were only found. */
  function pickQuickAction(step: AskStep): void {
    const { chosen } = store.get();
    if (!chosen) return;
    // The step goes to the ticked tickets. If none is ticked, the ids that the option already had
    // are kept.
    const ticked = tickedTickets(store.get()).map(({ id }) => id);
    const ticketIds = ticked.length > 0 ? ticked : chosen.option.match.ticketIds;
    // Makes a new option with one step and narrower ids, and leaves the answer's own untouched. It
    // is then picked like any other, so its tickets are looked up again before anything can be
    // applied.
    const { match, ...option } = chosen.option;
    void pickAskOption({ ...option, steps: [step], match: { ...match, ticketIds } }, { staysPicked: true });
  }

  async function applyChosenOption(replace = false): Promise<void> {
    const { chosen, isBusy } = store.get();
    const tickets = tickedTickets(store.get());
    // Needs a list, a step and a ticked ticket. An option that only finds tickets has no steps and
    // stops here.
    if (!chosen?.list || chosen.option.steps.length === 0 || tickets.length === 0 || isBusy) return;
    const { option, list } = chosen;
    change({ isBusy: true, applyError: null, draftInWay: null });
    const seen = seenIn([list]);
    const run = await runOptionSteps(option, tickets, { seen, keys: keysFor(option, tickets), replace });
    const { changed, skipped, failure, draftInWay, batch, draft, ids } = run;
    const over = { isBusy: false, applyError: failure?.error ?? null, draftInWay };
    askQimoConsent(failure?.error, () => void applyChosenOption(replace));
    // When nothing changed, was skipped or may have been done, there is no result: the choice
    // stays, with the error or the draft in the way beneath it. A lost change does get a result,
    // as it may have happened and needs an Undo.
    if (changed.size === 0 && skipped.length === 0 && !batch && !failure?.lost) {
      change(over);
      return;
    }
    if (changed.size > 0) report(option.from === null ? {} : { took: option.from, how: 'applied' });
    // The key is made once and stays with the undo, so a second press after a failure sends the
    // same one.
    const undo = { requests: run.undo, lost: failure?.lost ?? null, seen, key: newClientKey() };
    change({
      ...over,
      result: {
        said: saidOf(option, run),
        lines: [],
        skipped,
        undo: undo.requests.length > 0 || undo.lost ? undo : null,
        draft,
        batch,
        isCutShort: failure !== null,
        done: changed.size > 0 && !failure ? [{ option, ids: [...changed] }] : [],
      },
    });
    // The next words can then say "them" about the tickets of this run.
    about(ids);
  }

  async function applySortGroups(): Promise<void> {
    const groups = groupsToApply(store.get());
    const { answer, isBusy } = store.get();
    if (groups.length === 0 || isBusy) return;
    change({ isBusy: true, applyError: null });
    const seen = seenIn(answer?.lists ?? []);
    const result: AskResult = {
      said: '',
      lines: [],
      skipped: [],
      undo: null,
      draft: null,
      batch: null,
      isCutShort: false,
      done: [],
    };
    const undo: Undo = { requests: [], lost: null, seen, key: newClientKey() };
    // Counts changes, not different tickets: the numbers of the groups are added up.
    let changed = 0;
    let applyError: unknown = null;
    // The groups run one after another, and the first failure ends it: later groups stay as they
    // are, while what was done before is kept and can be undone.
    for (const { option, tickets } of groups) {
      const run = await runOptionSteps(option, tickets, { seen, keys: keysFor(option, tickets) });
      changed += run.changed.size;
      result.skipped.push(...run.skipped);
      // Put in front, so that the last change is taken back first: after groups A and B, the
      // requests of B come before those of A.
      undo.requests.unshift(...run.undo);
      // Overwritten in each round without loss: a round with a failure is the last one.
      undo.lost = run.failure?.lost ?? null;
      if (run.changed.size > 0) {
        result.lines.push(describeDoneSteps(option.steps, run.changed.size));
        result.done.push({ option, ids: [...run.changed] });
      }
      applyError = run.failure?.error ?? null;
      result.isCutShort = run.failure !== null;
      if (run.failure) break;
    }
    // Counts the groups in which something changed, not those that were ticked.
    if (result.done.length > 0) report({ how: 'applied', groups: result.done.length });
    const over = { isBusy: false, applyError };
    // As for a single option: with nothing done, skipped or lost, only the error is shown and the
    // groups stay open for another press.
    if (changed === 0 && result.skipped.length === 0 && !undo.lost) {
      change(over);
      return;
    }
    result.said = changed > 0 ? translate('Done: {what} changed.', { what: askTicketCount(changed) }) : '';
    change({ ...over, result: { ...result, undo: undo.requests.length > 0 || undo.lost ? undo : null } });
    // Covers all groups that were ticked, also those that a failure kept from running.
    about(groups.flatMap(({ tickets }) => tickets.map(({ id }) => id)));
  }

  async function undoAskChanges(): Promise<void> {
    const { result: before, isBusy } = store.get();
    if (!before?.undo || isBusy) return;
    // Whoever takes it back does not want the rest done.
    const result = { ...before, isCutShort: false };
    change({ isBusy: true, applyError: null, result });
    try {
      const { said, skipped } = await putBack(before.undo);
      report({ undone: true });
      const known = new Set(skipped.map(({ id }) => id));
      // Tickets skipped by Undo come first, and their reason replaces an earlier one for the same
      // ticket. If Undo skips 4 and the change had skipped 4 and 7, the new 4 and the old 7
      // remain.
      const left = [...skipped, ...result.skipped.filter(({ id }) => !known.has(id))];
      // Without `undo` and `done` the result offers neither a second Undo nor rules for what no
      // longer holds.
      change({ result: { ...result, said, skipped: left, lines: [], undo: null, done: [] } });
    } catch (error) {
      change({ applyError: error });
    }
    // Comes last. Whoever waits for `isBusy` to be false, like the toast after closing, then finds
    // the final result or the error in the state.
    change({ isBusy: false });
  }

  return {
    state: store as Readable<AskState>,
    ask,
    pickAskOption,
    pickQuickAction,
    applyChosenOption,
    applySortGroups,
    undoAskChanges,
    // What is being changed can be chosen no more.
    setUnticked: (unticked: ReadonlySet<string>) => !store.get().isBusy && change({ unticked }),
    setGroups: (groups: ReadonlySet<number>) => !store.get().isBusy && change({ groups }),
    // Clears what is shown; the stored list is cleared by the caller.
    forgetRecent: () => change({ recent: [] }),
    // Lets go of the picked tickets too, so the next words are about the whole place again.
    // `groups` and `unticked` may stay: without an answer or a choice they have no effect, and the
    // next sort or pick sets them.
    startOver: () => {
      outcome = null;
      previous = [];
      talk += 1;
      change({
        isAsking: false,
        answer: null,
        history: [],
        chosen: null,
        result: null,
        isPicked: false,
        askError: null,
        applyError: null,
        draftInWay: null,
      });
    },
    /** The talk goes on from what was done. */
    askSomethingElse: () =>
      change({ answer: null, chosen: null, result: null, applyError: null, draftInWay: null }),
  };
}

function saidOf(
  { steps }: AskOption,
  { changed, batch, draft, ids }: Awaited<ReturnType<typeof runOptionSteps>>,
): string {
  // A batch has a panel of its own for its replies, so only the other steps are told here, and
  // with none the sentence is empty.
  if (batch) {
    const others = steps.filter(isNonReplyStep);
    return others.length > 0 ? translate('{what}.', { what: describeDoneSteps(others, ids.length) }) : '';
  }
  if (draft && changed.size === 1) return translate('Draft ready.');
  return changed.size > 0 ? translate('Done: {what} changed.', { what: askTicketCount(changed.size) }) : '';
}

/** What somebody changed since then stays, and is told. */
export async function putBack(undo: Undo): Promise<Pick<AskResult, 'said' | 'skipped'>> {
  const { back, skipped } = await takeBack(undo);
  // `said` is empty when no ticket was put back; the toast relies on this to tell a reason
  // instead.
  return {
    said: back > 0 ? translate('Put back: {what} as they were.', { what: askTicketCount(back) }) : '',
    skipped,
  };
}

/**
 * Maps each ticket id to the `at` of the list it was shown in. For an id in two lists, the later
 * list counts.
 */
const seenIn = (lists: readonly AskTicketList[]): SeenTickets =>
  new Map(lists.flatMap(({ tickets, at }) => tickets.map(({ id }) => [id, at] as const)));

export const tickedTickets = ({ chosen, unticked }: AskState): TicketListItem[] =>
  chosen?.list?.tickets.filter(({ id }) => !unticked.has(id)) ?? [];

/** Of a sorted inbox: what the button does. */
export const groupsToApply = ({
  answer,
  groups,
  unticked,
}: AskState): { option: AskOption; tickets: TicketListItem[] }[] =>
  (answer?.options ?? []).flatMap((option, index) => {
    // The list at the same place as the option holds its tickets; a missing list counts as empty.
    // A ticked group with all its tickets unticked is left out, so the button neither names nor
    // runs it.
    const tickets = answer?.lists?.[index]?.tickets.filter(({ id }) => !unticked.has(id)) ?? [];
    return groups.has(index) && tickets.length > 0 ? [{ option, tickets }] : [];
  });

/** Those that the person picked in the inbox. */
export const pickedTicketsOption = (ids: readonly string[]): AskOption => ({
  label: translate('The {what} you picked', { what: askTicketCount(ids.length) }),
  steps: [],
  match: {
    words: null,
    view: 'all',
    assignee: null,
    mailboxId: null,
    categoryId: null,
    olderThanDays: null,
    newerThanDays: null,
    priority: null,
    ticketIds: [...ids],
  },
  count: ids.length,
  more: false,
  already: 0,
  leftDone: 0,
  loose: false,
  near: false,
  from: null,
});
