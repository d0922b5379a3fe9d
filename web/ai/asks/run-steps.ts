/** Does what an option says, one step after the other, and knows how each is taken back. */
import type { AskOption, ReplyBatch } from '#shared/records/qimo-asks.ts';
import type { SkippedTicket } from '#shared/records/tickets.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import { ASK_LIMITS } from '#shared/vocabulary/qimo-asks.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { translate } from '#web/foundation/words.ts';
import { type SeenTickets, sendTicketBulk } from '#web/tickets/public/bulk.ts';
import {
  type BulkStep,
  buildBulkRequest,
  buildUndoRequests,
  isNonReplyStep,
  type UndoableTicket,
} from './bulk-requests.ts';
import { draftReply, startReplies } from './queries.ts';

/** A ticket whose draft a person wrote or changed, and what the new one should say. */
export type DraftInWay = { ticketId: string; words: string };

export type StepRunResult = {
  changed: ReadonlySet<string>;
  /** Those that no step changed. */
  skipped: SkippedTicket[];
  /** In the order in which they are sent. */
  undo: TicketBulkRequest[];
  /** The one ticket that got a draft. */
  draft: string | null;
  batch: ReplyBatch | null;
  ids: string[];
  draftInWay: DraftInWay | null;
  /** Why the run ended early. What was done before stays done, and can be taken back. */
  failure: { error: unknown; lost: LostStep | null } | null;
};

/** Nobody knows whether the server did it. */
type LostStep = { step: BulkStep; request: TicketBulkRequest; tickets: readonly UndoableTicket[] };

/**
 * One for each step, the same for each attempt: what an earlier one did is not done again. `sendOnce` knows single requests, and a run
 * is taken back as a whole.
 */
export type RunKeys = readonly string[];
export const newRunKeys = (option: Pick<AskOption, 'steps'>): RunKeys =>
  [...option.steps, null].map(newClientKey);

type Run = { seen: SeenTickets; keys: RunKeys; replace?: boolean };

export async function runOptionSteps(
  option: Pick<AskOption, 'steps'>,
  tickets: readonly UndoableTicket[],
  { seen, keys, replace = false }: Run,
): Promise<StepRunResult> {
  const ids = tickets.map(({ id }) => id);
  const changed = new Set<string>();
  const skipped = new Map<string, SkippedTicket>();
  const result: StepRunResult = {
    changed,
    skipped: [],
    undo: [],
    draft: null,
    batch: null,
    ids,
    draftInWay: null,
    failure: null,
  };
  const ended = (failure: StepRunResult['failure'] = null): StepRunResult => ({
    ...result,
    skipped: [...skipped.values()].filter(({ id }) => !changed.has(id)),
    failure,
  });
  const skip = (entry: SkippedTicket) => {
    if (!skipped.has(entry.id)) skipped.set(entry.id, entry);
  };

  for (const [place, step] of option.steps.entries()) {
    if (!isNonReplyStep(step)) continue;
    const request = { ...buildBulkRequest(step, ids), clientKey: keys[place] ?? newClientKey() };
    try {
      const answer = await sendTicketBulk(request, seen);
      answer.skipped.forEach(skip);
      const left = new Set(answer.skipped.map(({ id }) => id));
      const done = new Set(ids.filter((id) => !left.has(id)));
      for (const id of done) changed.add(id);
      result.undo = [...buildUndoRequests(tickets, step, done), ...result.undo];
    } catch (error) {
      return ended({ error, lost: wasRefused(error) ? null : { step, request, tickets } });
    }
  }

  // Whatever is done with them, they are answered last.
  const reply = option.steps.find((step) => !isNonReplyStep(step));
  const key = keys.at(-1) ?? newClientKey();
  const [only] = ids;
  try {
    if (reply && only !== undefined && ids.length === 1) {
      const words = reply.words ?? '';
      try {
        const { draft } = await draftReply(only, words, replace, replace ? `${key}-replace` : key);
        if (draft?.noReply) {
          skip({
            id: only,
            number: 0,
            reason: translate('No reply needed: {reason}', { reason: draft.text }),
          });
        } else {
          result.draft = only;
          changed.add(only);
        }
      } catch (error) {
        const isInWay = error instanceof ApiError && error.code === 'draft';
        if (!isInWay) throw error;
        result.draftInWay = { ticketId: only, words };
      }
    } else if (reply && ids.length > 1) {
      const batch = await startReplies(ids.slice(0, ASK_LIMITS.drafts), reply.words, key);
      result.batch = batch;
      for (const { ticketId, state } of batch.items) if (state !== 'skipped') changed.add(ticketId);
    }
  } catch (error) {
    return ended({ error, lost: null });
  }
  return ended();
}

/** Whatever became of a step whose answer got lost: what takes it back. From then on it does nothing any more. */
export async function settleLostStep(
  { step, request, tickets }: LostStep,
  seen: SeenTickets,
): Promise<TicketBulkRequest[]> {
  const { skipped } = await sendTicketBulk({ ...request, settle: true }, seen);
  const left = new Set(skipped.map(({ id }) => id));
  return buildUndoRequests(tickets, step, new Set(request.ids.filter((id) => !left.has(id))));
}

/** What takes the steps of one press back. */
export type Undo = {
  requests: TicketBulkRequest[];
  lost: LostStep | null;
  /** As the changes left them. */
  seen: SeenTickets;
  /** The same for each attempt. */
  key: string;
};

/** What somebody changed since then stays, and is told. `back`: how many tickets are as they were. */
export async function takeBack({
  requests,
  lost,
  seen,
  key,
}: Undo): Promise<{ back: number; skipped: SkippedTicket[] }> {
  const all = [...(lost ? await settleLostStep(lost, seen) : []), ...requests];
  const back = new Set<string>();
  const left = new Map<string, SkippedTicket>();
  for (const [place, request] of all.entries()) {
    // The last change goes back first.
    const { skipped } = await sendTicketBulk({ ...request, clientKey: `${key}-${place}` }, seen);
    for (const one of skipped) if (!left.has(one.id)) left.set(one.id, one);
    const stays = new Set(skipped.map(({ id }) => id));
    for (const id of request.ids) if (!stays.has(id)) back.add(id);
  }
  return { back: back.size, skipped: [...left.values()].filter(({ id }) => !back.has(id)) };
}
