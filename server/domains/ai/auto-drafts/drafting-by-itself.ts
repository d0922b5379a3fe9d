/**
 * Reply drafts that nobody asked for, where a team wants them: each e-mail that needs an answer gets one, a minute after the
 * customer's last words, so that whoever writes three times gets one draft to all of it. They wait on their tickets like all others.
 */
import { all, get, insert, run, sql } from '#server/core/database.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { notify } from '#server/core/notify.ts';
import { isQimoDoing, switchedOff } from '#server/domains/qimo/public/access.ts';
import { autoDraftsOf, countAutoDraft } from '#server/domains/qimo/public/auto-drafts.ts';
import { callOffAll, engineWork, startWork } from '#server/domains/qimo/public/work.ts';
import { newestRow, waitsForAnswerTo } from '#server/domains/tickets/public/drafting.ts';
import { possibleTakers } from '#server/domains/tickets/public/giving-out.ts';
import type { AiSwitches } from '#shared/rules/ai-settings.ts';
import { writeReplyDraft } from '../drafting/write-draft.ts';

export const untoldDraftTables = {
  'drafts that came by themselves, and of which nobody was told yet': `
  create table untoldDrafts (
    draftId text primary key references ticketDrafts (id) on delete cascade,
    organizationId text not null references organizations on delete cascade
  ) strict, without rowid;
  create index untoldDraftsOfOrganization on untoldDrafts (organizationId);`,
};

const AFTER_LAST_WORDS_MS = 60_000;
/** Several drafts are one piece of news. */
const TOGETHER_MS = 10 * 60_000;

/** `row`: the customer's last words. */
type Answered = { ticketId: string; row: number };

const mayWrite = (organizationId: string, { ticketId, row }: Answered): boolean =>
  isQimoDoing(organizationId, 'autoDrafts') &&
  autoDraftsOf(organizationId).autoDraftsPaused === null &&
  waitsForAnswerTo(ticketId, row);

/** Part of the write that puts a customer's e-mail on its ticket. */
export function draftSoon(ticketId: string, byMachine: boolean): void {
  const ticket = get<{ organizationId: string }>(
    sql`select organizationId from tickets where id = ${ticketId}`,
  );
  const row = newestRow(ticketId);
  if (byMachine || !ticket || row === null || !isQimoDoing(ticket.organizationId, 'autoDrafts')) return;
  scheduleIn(beginDraft, AFTER_LAST_WORDS_MS, { ...ticket, ticketId, row });
}

const beginDraft = dueJob(
  'automatic reply draft',
  ({ organizationId, ...answered }: Answered & { organizationId: string }) => {
    if (mayWrite(organizationId, answered)) startWork(writing, answered, { organizationId });
  },
);

const writing = engineWork('automatic reply draft', async (answered: Answered, at) => {
  const { organizationId } = at;
  if (!mayWrite(organizationId, answered)) return () => {};
  const { ticketId } = answered;
  const write = await writeReplyDraft({ ticketId, instruction: '', replace: false, replyAnyway: false }, at);
  return () => {
    // A colleague may have answered while it wrote.
    if (!mayWrite(organizationId, answered)) return;
    const { draftId, noReply } = write();
    countAutoDraft(organizationId);
    if (!noReply) tellSoon(organizationId, draftId);
  };
});

function tellSoon(organizationId: string, draftId: string): void {
  const isFirst = !get(sql`select 1 from untoldDrafts where organizationId = ${organizationId}`);
  insert('untoldDrafts', { draftId, organizationId });
  if (isFirst) scheduleIn(tellOfDrafts, TOGETHER_MS, { organizationId });
}

type Untold = { organizationId: string; mailboxId: string | null; assigneeId: string | null };

/** Whoever has the ticket hears of it, or else everybody who could answer. What somebody has sent or changed is no news. */
const tellOfDrafts = dueJob(
  'news of automatic reply drafts',
  ({ organizationId }: { organizationId: string }) => {
    const drafts = all<Untold>(
      sql`select distinct tickets.organizationId, mailboxId, assigneeId
        from untoldDrafts join ticketDrafts on ticketDrafts.id = draftId join tickets on tickets.id = ticketId
        where untoldDrafts.organizationId = ${organizationId} and not edited and inboxView = 'needs_reply'
          and not exists (select 1 from ticketHolds where ticketHolds.draftId = ticketDrafts.id)`,
    );
    run(sql`delete from untoldDrafts where organizationId = ${organizationId}`);
    const people = drafts.flatMap((ticket) => {
      const could = possibleTakers(ticket);
      const { assigneeId } = ticket;
      return assigneeId && could.includes(assigneeId) ? assigneeId : could;
    });
    if (people.length > 0) notify({ organizationId, to: { drafts_ready: [...new Set(people)] } });
  },
);

/** Part of the write in which somebody turns Halvo Qimo's switches. */
export function draftsSwitched(organizationId: string, { autoDrafts }: Readonly<AiSwitches>): void {
  if (autoDrafts === false) callOffAll(organizationId, switchedOff(), writing);
}
