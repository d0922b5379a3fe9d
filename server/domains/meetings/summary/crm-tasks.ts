/** Whoever works alone has what there is to do in their CRM: there each promise of a meeting can become a task. */
import type { Member } from '#server/core/accounts.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { actionFor, standingCard } from '#server/domains/assistant/public/standing-card.ts';
import { isCrmConnected } from '#server/domains/crm/public/link.ts';
import { membersCalled } from '#server/domains/people/public/members.ts';
import type { MeetingPromise, MeetingSummary } from '#shared/records/meetings.ts';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { hasWholeWord } from '#shared/texts/whole-words.ts';
import { summaryOf } from '../meetings.ts';

export function hasCrmTasks({ organizationId }: { organizationId: string }): boolean {
  const team = get<{ size: number }>(
    sql`select count(*) as size from members where organizationId = ${organizationId} and not guest`,
  );
  return team?.size === 1 && isCrmConnected(organizationId);
}

const LONGEST_TITLE = 200;

/** A card for each promise, also one that was pressed already. Without an answer of the CRM those that are still to come wait. */
export async function crmTasksFor(member: Member, meetingId: string): Promise<SibboAction[]> {
  const summary = summaryOf(meetingId);
  const row = get<{ crmCards: string }>(
    sql`select crmCards from meetingSummaries where meetingId = ${meetingId}`,
  );
  if (!summary || !row) return [];
  const known = JSON.parse(row.crmCards) as Record<string, string>;
  const cards: SibboAction[] = [];
  for (const promise of summary.promises) {
    const key = JSON.stringify([promise.text, promise.due]);
    try {
      const drawn = known[key] && actionFor(member, known[key]);
      // The CRM has others to answer too.
      const card = drawn || (await standingCard(member, taskOf(member, promise, summary)));
      known[key] = card.id;
      if (card.status !== 'expired') cards.push(card);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
    }
  }
  write(() => update('meetingSummaries', { crmCards: JSON.stringify(known) }, sql`meetingId = ${meetingId}`));
  return cards;
}

/** Their own name says nothing there, and "Speaker 2" is nobody. */
const isSomebodyElse = ({ organizationId }: Member, owner: string): boolean =>
  !/^(?:you|speaker(?:\s+\d+)?)$/i.test(owner) && membersCalled(organizationId, [owner]).size === 0;

function taskOf(member: Member, { text, due, owner }: MeetingPromise, { clients }: MeetingSummary) {
  const client = clients.find(({ clientId, name }) => clientId !== null && hasWholeWord(text, name));
  const title = owner && isSomebodyElse(member, owner.trim()) ? `${text} (${owner})` : text;
  const payload = {
    title: (title.length > LONGEST_TITLE ? text.slice(0, LONGEST_TITLE) : title).toWellFormed().trim(),
    notes: null,
    dueOn: due,
    clientId: client?.clientId ?? null,
  };
  return { kind: 'crm.task', payload } as const;
}
