/**
 * How the text of a reply draft comes about, for one ticket as for many. A draft waits on its ticket until somebody has read it:
 * nothing is ever sent by itself.
 */
import type { Member } from '#server/core/accounts.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { AtWork } from '#server/domains/qimo/public/work.ts';
import { savedRepliesFor } from '#server/domains/settings/public/saved-replies.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import {
  needAnswerable,
  needNoDraftInTheWay,
  newestRow,
  putAiDraft,
} from '#server/domains/tickets/public/drafting.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { profileText } from '../profile/kept-profile.ts';
import { clientRecordsFor } from './client-records.ts';
import { fittingReplies, sentencesOf } from './fitting-replies.ts';
import { ticketRecord } from './ticket-record.ts';
import { ticketTask } from './ticket-task.ts';

type DraftAsked = {
  ticketId: string;
  /** What it should say. */
  instruction: string;
  /** Also in place of a draft that a person wrote or changed, or somebody else had written. */
  replace: boolean;
  /** Also where no reply seems needed. */
  replyAnyway: boolean;
};

type WrittenDraft = {
  draftId: string;
  /** None is needed, and the text says why. */
  noReply: boolean;
  text: string;
  confident: boolean;
};

/** The answer is what happens in the write in which the engine's answer counts. */
export async function writeReplyDraft(
  asked: DraftAsked,
  { organizationId, member, ask }: AtWork,
): Promise<() => WrittenDraft> {
  const { ticketId, instruction, replace, replyAnyway } = asked;
  const needWritable = () => {
    if (member) visibleTicket(ticketId, member);
    const { liveChat, product } = needAnswerable(ticketId);
    if (liveChat || product) throw new Refusal(409, 'no_email', 'Halvo Qimo writes drafts for emails only.');
    needNoDraftInTheWay(ticketId, replace, member?.membershipId ?? null);
  };
  needWritable();
  const seenRow = newestRow(ticketId);
  const record = ticketRecord(ticketId);
  const clientRecords = member ? await clientRecordsFor(member, ticketId) : [];
  const words = [instruction, record.subject, ...sentencesOf(record.messages.at(-1)?.text ?? '')];
  const savedReplies = usefulReplies(organizationId, member, words);
  const reply = await ask(ticketTask, {
    version: 1,
    task: 'draft_reply',
    instruction,
    replyAnyway,
    ...record,
    profile: profileText(organizationId).slice(0, 6000).toWellFormed(),
    categories: [],
    savedReplies,
    clientRecords,
  });
  const text = reply.text.trim() || (reply.replyNeeded ? '' : reply.title.trim());
  if (text === '') throw new Refusal(502, 'engine_failed', QIMO_WORK_ERRORS.engine_failed);
  const noReply = !reply.replyNeeded && !replyAnyway;
  return () => {
    // Meanwhile somebody may have written, answered or deleted.
    needWritable();
    const { confident, points: checks, engine } = reply;
    // Strangers' words may have found their way into the answer.
    const savedReply = savedReplies.find(({ name }) => name === reply.savedReply?.trim())?.name ?? null;
    // Plain rules read none.
    const usesRecords = clientRecords.length > 0 && !engine.demo;
    const draft = {
      text,
      noReply,
      confident,
      clientRecords: usesRecords,
      savedReply,
      checks,
      seenRow,
      instructedById: instruction.trim() === '' ? null : (member?.membershipId ?? null),
    };
    const draftId = putAiDraft(ticketId, draft, member ? { actorId: member.membershipId } : {});
    return { draftId, noReply, text, confident };
  };
}

const MOST_REPLIES = 8;

/** Those that fit best, and of few all. */
function usefulReplies(organizationId: string, member: Member | null, sentences: readonly string[]) {
  const saved = savedRepliesFor({ organizationId, membershipId: member?.membershipId ?? '' });
  const chosen =
    saved.length <= MOST_REPLIES ? saved : fittingReplies(saved, sentences).map(({ reply }) => reply);
  return chosen
    .slice(0, MOST_REPLIES)
    .map(({ name, text }) => ({ name, text: text.slice(0, 4000).toWellFormed() }));
}
