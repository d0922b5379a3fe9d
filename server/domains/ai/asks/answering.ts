/** What somebody gets who says what should happen to tickets: their words, read by the AI engine, and the tickets as they stand. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, write } from '#server/core/database.ts';
import { momentOf } from '#server/core/days.ts';
import { notFound } from '#server/core/refusal.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { answerOf, engineWork } from '#server/domains/qimo/public/work.ts';
import { zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import type { AskOption, AskStep, AskTicketList, QimoAskAnswer } from '#shared/records/qimo-asks.ts';
import type { AskOutcome, AskPlan, NewAsk, PlannedMatch, PlannedStep } from '#shared/rules/qimo-asks.ts';
import { NOT_UNDERSTOOD } from '../public/ask-record.ts';
import { optionText, tellerFor } from './in-words.ts';
import { countFor, listFor } from './matching.ts';
import { askRecordFor, askTask } from './plan.ts';
import { startersFor } from './starters.ts';

export const outcomeTables = {
  'what became of what people asked for': `
  create table askOutcomes (                  -- never what they said
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,
    at text not null,
    kind text not null,
    outcome text                              -- as JSON, from the page
  ) strict, without rowid;`,
};

type Stored = Pick<AskPlan, 'kind' | 'say' | 'options'> & { ask: string; sample: boolean };
type Asked = Omit<NewAsk, 'clientKey'>;

const previousOf = ({ previous, ticket }: Asked): string[] =>
  previous.length > 0 || !ticket ? previous : [ticket];

const reading = engineWork('ask', async (asked: Asked, { member, ask }) => {
  if (!member) throw notFound();
  const record = askRecordFor(member, asked, previousOf(asked), zoneFor(member, asked.zone));
  const { kind, say, options, engine } = await ask(askTask, record);
  return (): Stored => {
    const id = randomUUID();
    const { organizationId, membershipId } = member;
    insert('askOutcomes', { id, organizationId, membershipId, at: now(), kind });
    return { kind, say, options, ask: id, sample: engine.demo };
  };
});

export async function answerAsk(member: Member, { clientKey, ...asked }: NewAsk): Promise<QimoAskAnswer> {
  const {
    kind,
    say,
    options: planned,
    ask,
    sample,
  } = await answerOf(reading, asked, { member, key: clientKey });
  // The plan may be minutes old where its answer was lost; the tickets are those of now.
  const found = planned.flatMap(({ label, steps, match, from: place }, at) => {
    const from = place ?? at;
    // Whoever picked some does not mean the whole inbox, also where the engine forgot to say so.
    const previous = match.previous || asked.picked;
    const option = asOption(member, asked, { label, steps, match: { ...match, previous } });
    return option ? [{ ...option, from, isThese: previous }] : [];
  });
  const teller =
    found.some(({ label }) => label === '') && (await tellerFor(member, zoneFor(member, asked.zone)));
  const options = found.map(({ isThese, ...option }) => ({
    ...option,
    label: option.label || (teller ? optionText(teller, option, isThese) : ''),
  }));
  const answer = { say, options, starters: [], sample, ask };
  if (kind === 'sort') return sorted(member, answer);
  const [first] = options;
  const starters = () => startersFor(member, asked.ticket, asked.zone);
  if (kind === 'help') return { ...answer, kind, options: [], starters: starters() };
  // Nothing of it can be done here: a person has left, a time has passed. Then what was said of it is not so.
  const saysCount = say.includes('{count}');
  if (!first && (kind !== 'answer' || planned.length > 0 || saysCount)) {
    return { ...answer, kind: 'help', say: NOT_UNDERSTOOD, starters: starters() };
  }
  if (kind === 'do' && first) {
    // The others are only what else it could have been.
    if (first.from !== 0) return { ...answer, kind: 'choose', say: '' };
    return { ...answer, kind, first: listFor(member, first) };
  }
  const count = first ? `${first.count}${first.more ? '+' : ''}` : '0';
  return { ...answer, kind, say: say === '{count}' ? countText(count) : say.replaceAll('{count}', count) };
}

const countText = (count: string) => (count === '1' ? 'I found 1 ticket.' : `I found ${count} tickets.`);

/** A ticket stands in the first group that has it, and a group without any is none. */
function sorted(member: Member, answer: Omit<QimoAskAnswer, 'kind'>): QimoAskAnswer {
  const options: AskOption[] = [];
  const lists: AskTicketList[] = [];
  // Drafts are asked for by themselves, so that the person sees how they come about.
  const isSorting = ({ steps }: AskOption) =>
    steps.length > 0 && steps.every(({ action }) => action !== 'reply');
  for (const option of answer.options.filter(isSorting)) {
    const list = listFor(
      member,
      option,
      lists.flatMap(({ tickets }) => tickets.map(({ id }) => id)),
    );
    if (list.tickets.length === 0) continue;
    options.push(option);
    lists.push(list);
  }
  if (options.length > 0) return { ...answer, kind: 'sort', options, lists };
  return { ...answer, kind: 'answer', say: 'There is nothing to sort just now.', options: [] };
}

type Planned = { label: string; steps: readonly PlannedStep[]; match: PlannedMatch };

/** Null where a part of it cannot be: without that, it would mean something else. */
function asOption(
  member: Member,
  asked: Asked,
  { label, steps, match }: Planned,
): Omit<AskOption, 'from'> | null {
  const { previous, ticketIds, words, view, assignee, mailboxId, categoryId, priority } = match;
  const named = previous ? previousOf(asked) : [];
  const ids =
    previous && ticketIds.length > 0
      ? named.filter((id) => ticketIds.includes(id))
      : [...named, ...ticketIds];
  if (ids.length === 0 && (previous || ticketIds.length > 0)) return null;
  const done = steps.map((step) => asStep(member, step, zoneFor(member, asked.zone)));
  if (!done.every((step) => step !== null)) return null;
  const { olderThanDays, newerThanDays } = match;
  const meant = {
    steps: done,
    match: {
      words: words?.trim() || null,
      view,
      assignee,
      mailboxId,
      categoryId,
      priority,
      olderThanDays,
      newerThanDays,
      ticketIds: ids,
    },
  };
  return { label: label.trim(), ...meant, ...countFor(member, meant), near: false };
}

function asStep(member: Member, step: PlannedStep, zone: string): AskStep | null {
  const { action, assigneeId, categoryId, priority, until, words } = step;
  const nothing = {
    assigneeId: null,
    categoryId: null,
    priority: null,
    until: null,
    words: null,
    target: null,
  };
  if (action === 'assign') {
    const person = get<{ name: string }>(
      sql`select ${memberName(sql`members.id`)} as name from members
          where id = ${assigneeId} and organizationId = ${member.organizationId} and not guest`,
    );
    return person ? { ...nothing, action, assigneeId, target: person.name } : null;
  }
  if (action === 'category') {
    const category = get<{ name: string }>(
      sql`select name from categories where id = ${categoryId} and organizationId = ${member.organizationId}`,
    );
    return category ? { ...nothing, action, categoryId, target: category.name } : null;
  }
  if (action === 'priority') return priority && { ...nothing, action, priority, target: priority };
  if (action === 'snooze' || action === 'remind') {
    if (until !== null && Number.isNaN(Date.parse(`${until}Z`))) return null;
    const moment = until === null ? null : new Date(momentOf(until, zone)).toISOString();
    // "Wake them up" is a snooze without an end.
    if (moment === null) return action === 'snooze' ? { ...nothing, action } : null;
    return moment > now() ? { ...nothing, action, until: moment } : null;
  }
  return { ...nothing, action, words: action === 'reply' ? words?.trim() || null : null };
}

/** Each report carries the whole record, so the last one tells all. */
export function noteOutcome({ membershipId }: Member, { ask, ...outcome }: AskOutcome): void {
  write(() =>
    run(
      sql`update askOutcomes set outcome = ${JSON.stringify(outcome)}
          where id = ${ask} and membershipId = ${membershipId}`,
    ),
  );
}
