/** What somebody asks of Halvo Qimo on a ticket: where it stands, where it belongs, a draft. And filing, for sorting rules. */
import { all, sql } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { isQimoOn } from '#server/domains/qimo/public/access.ts';
import { type AtWork, answerOf, engineWork, startWork } from '#server/domains/qimo/public/work.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import { fileTicket, lacks } from '#server/domains/tickets/public/drafting.ts';
import type { QimoTaskResult } from '#shared/records/qimo.ts';
import { type NewQimoTask, newQimoTaskRule, type QimoTaskEngineReply } from '#shared/rules/qimo-tasks.ts';
import { ticketRecord } from './ticket-record.ts';
import { ticketTask } from './ticket-task.ts';
import { writeReplyDraft } from './write-draft.ts';

type Category = { id: string; name: string };

/**
 * The order matters as well as the limit: the engine may choose among the first hundred only, and
 * where two names differ just in case, the earlier one is taken.
 */
const categoriesOf = (organizationId: string) =>
  all<Category>(
    sql`select id, name from categories where organizationId = ${organizationId} order by position limit 100`,
  );

/**
 * Asks for a summary or a sorting. The fields that only a draft uses go along empty, since all
 * tasks share one form of input.
 */
async function askAbout(
  ticketId: string,
  task: 'summary' | 'sort',
  { organizationId, ask }: AtWork,
): Promise<QimoTaskEngineReply & { filedUnder: Category | null }> {
  const categories = task === 'sort' ? categoriesOf(organizationId) : [];
  const reply = await ask(ticketTask, {
    version: 1,
    task,
    instruction: '',
    replyAnyway: false,
    ...ticketRecord(ticketId),
    profile: '',
    categories: categories.map(({ name }) => name),
    savedReplies: [],
    clientRecords: [],
  });
  // The engine answers with a name, not an id, so it counts only if it is one of the names sent:
  // `boilers` finds Boilers, while an invented name or null ends as null.
  const wanted = reply.category?.trim().toLowerCase();
  return { ...reply, filedUnder: categories.find(({ name }) => name.toLowerCase() === wanted) ?? null };
}

/**
 * Asks the engine first and hands back a function for what happens once the answer counts. For a
 * draft that function does the writing and may still refuse; for the other tasks it only returns
 * what is known already.
 */
const help = engineWork(
  'help with a ticket',
  async (
    { ticketId, task, instruction, replace, replyAnyway }: NewQimoTask & { ticketId: string },
    at: AtWork,
  ): Promise<() => QimoTaskResult> => {
    if (task === 'draft_reply') {
      const write = await writeReplyDraft({ ticketId, instruction, replace, replyAnyway }, at);
      return () => {
        const { noReply, text } = write();
        return { draft: { noReply, text } };
      };
    }
    // Checked before the engine reads anything of the ticket. A draft makes the same check itself,
    // in `writeReplyDraft`.
    if (at.member) visibleTicket(ticketId, at.member);
    const { title, text, points, priority, filedUnder } = await askAbout(ticketId, task, at);
    const answer = { title, text, points, sample: false };
    if (task === 'summary') return () => ({ answer });
    const suggestion = {
      categoryId: filedUnder?.id ?? null,
      categoryName: filedUnder?.name ?? null,
      priority,
    };
    return () => ({ answer, suggestion });
  },
);

/**
 * Has no member whose view could be checked, as a rule started it. The ticket is changed only in
 * the returned function, after the engine has answered.
 */
const filing = engineWork('filing a ticket', async ({ ticketId }: { ticketId: string }, at: AtWork) => {
  const { filedUnder, priority } = await askAbout(ticketId, 'sort', at);
  return () => fileTicket(ticketId, { category: filedUnder, priority });
});

/** Part of the write in which a sorting rule wants it. */
export function fileLater({ organizationId, ticketId }: { organizationId: string; ticketId: string }): void {
  // A ticket that has both a category and a priority starts no work, so the engine is not asked
  // for nothing.
  const missing = lacks(ticketId);
  if (!isQimoOn(organizationId) || (!missing.category && !missing.priority)) return;
  startWork(filing, { ticketId }, { organizationId });
}

/**
 * The key is taken out of the body and passed on beside the request, so it names the press without
 * being part of what is asked.
 */
export const ticketHelpRoutes = [
  route(
    'POST',
    '/tickets/:ticket/ketto-ai',
    { can: 'ticket.work', sees: { ticket: visibleTicket }, body: newQimoTaskRule },
    ({ member, ticket, body: { clientKey: key, ...asked } }) =>
      answerOf(help, { ...asked, ticketId: ticket.id }, { member, key }),
  ),
];
