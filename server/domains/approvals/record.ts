/** The record of all requests: lists, one with its history, and a spreadsheet. */
import { stringify } from 'csv-stringify/sync';
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, joinSql, type Sql, sql } from '#server/core/database.ts';
import { clockTimeAt, daysAfter, startOfDay } from '#server/core/days.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { nextTurn } from '#server/core/turns.ts';
import { type Say, wordsIn } from '#server/core/words.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import { conversationNames } from '#server/domains/chat/public/told-messages.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import { timezoneOf, zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import type {
  ApprovalDetails,
  ApprovalEvent,
  ApprovalPage,
  ApprovalRecord,
} from '#shared/records/approvals.ts';
import { type ApprovalListQuery, approvalListQuery } from '#shared/rules/approvals.ts';
import { ownDayQuery } from '#shared/rules/own-day.ts';
import {
  type ApprovalAmount,
  type ApprovalDates,
  approvalStateLabels,
  approverAnswerLabels,
  type FilledApprovalField,
  OPEN_APPROVAL_STATES,
} from '#shared/vocabulary/approvals.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { approvalsWhere, type StoredApproval } from './requests.ts';

/**
 * Refers to approvals.id of the surrounding query, so it works only inside a statement that
 * selects from approvals.
 */
const isAsked = ({ membershipId }: Member): Sql =>
  sql`exists (select 1 from approvers where approvalId = approvals.id and membershipId = ${membershipId})`;

/** For who asked, for who was asked, and for Owners and Administrators. */
const recordedApproval = recordOf(
  sql`approvals`,
  (member) =>
    sql`organizationId = ${member.organizationId} and (requesterId = ${member.membershipId}
      or ${member.permissions.includes('varno.manage')} or ${isAsked(member)})`,
  'This request is not here any more.',
);

/**
 * Joined by id, as message and request share one. A request whose message was deleted does not
 * count as readable, though it stays in the record.
 */
const isReadable = (member: Member): Sql =>
  sql`exists (select 1 from messages where messages.id = approvals.id and deletedAt is null and ${readableMessages(member)})`;

/**
 * Gives the condition for one tab and throws for the tab with everything when the member lacks the
 * permission. Because the refusal happens while the condition is built, no query has to run for
 * it. Whatever is neither of the two named tabs falls through to requests that wait for this
 * member.
 */
function inTab(member: Member, tab: ApprovalListQuery['tab']): Sql {
  if (tab === 'requests') return sql`requesterId = ${member.membershipId}`;
  if (tab === 'all') {
    if (!member.permissions.includes('varno.manage')) throw forbidden();
    return sql`true`;
  }
  // What they cannot open they cannot answer.
  const unanswered = sql`select approvalId from approvers where membershipId = ${member.membershipId} and answer is null`;
  // All three must hold: this member has not answered, the request is still open, and its message
  // can be read. A request that somebody else already settled leaves the tab even though this
  // member's answer is still null.
  return sql`approvals.id in (${unanswered}) and ${isInState('open')} and ${isReadable(member)}`;
}

/**
 * The filter value open stands for a group of states; any other value matches just itself.
 */
const isInState = (state: NonNullable<ApprovalListQuery['state']>): Sql =>
  sql`state in ${anyOf(state === 'open' ? OPEN_APPROVAL_STATES : [state])}`;

/**
 * The limit is left out because the callers set their own: one more than a page for the list,
 * ROWS_AT_ONCE for the download.
 */
type Filters = Omit<ApprovalListQuery, 'limit'>;

/**
 * Newest first, with optional filters added only when given. The last day is included: to set to
 * the 3rd becomes earlier than the start of the 4th. The cursor before is exclusive, so a page
 * starts just below the time at which the last one ended.
 */
function approvalsIn(member: Member, { tab, type, state, from, to, before }: Filters, limit: number) {
  const { organizationId } = member;
  // Days begin at midnight in the organization's time zone, then become UTC text to compare with
  // createdAt.
  const begins = (day: string) => new Date(startOfDay(day, timezoneOf(organizationId))).toISOString();
  const conditions = [
    sql`approvals.organizationId = ${organizationId}`,
    inTab(member, tab),
    ...(type ? [sql`(typeId = ${type} or typeKind = ${type})`] : []),
    ...(state ? [isInState(state)] : []),
    ...(from ? [sql`approvals.createdAt >= ${begins(from)}`] : []),
    ...(to ? [sql`approvals.createdAt < ${begins(daysAfter(to, 1))}`] : []),
    ...(before ? [sql`approvals.createdAt < ${before}`] : []),
  ];
  return approvalsWhere(
    sql`${joinSql(conditions, ' and ')} order by approvals.createdAt desc limit ${limit}`,
  );
}

/**
 * Returns one record per approval in the same order, which the spreadsheet relies on when it pairs
 * them by index. Messages and conversation names are fetched once for the whole list instead of
 * once per request.
 */
function asRecords(member: Member, approvals: readonly StoredApproval[]): ApprovalRecord[] {
  const ids = approvals.map(({ id }) => id);
  const places = new Map(
    all<{ id: string; conversationId: string; deleted: number; readable: number }>(
      sql`select messages.id, conversationId, deletedAt is not null as deleted, ${readableMessages(member)} as readable
          from messages where messages.id in ${anyOf(ids)}`,
    ).map((place) => [place.id, place]),
  );
  const conversationIds = new Set([...places.values()].map(({ conversationId }) => conversationId));
  const names = conversationNames(member, [...conversationIds]);
  return approvals.map(({ id, title, state, requester, createdAt, type: { kind, name } }) => {
    // A request without a message row still gets a record. Comparing with 1 below then makes both
    // readable and deleted false.
    const { conversationId = '', deleted, readable } = places.get(id) ?? {};
    return {
      messageId: id,
      conversation: {
        id: conversationId,
        title: names.get(conversationId) ?? '',
        readable: readable === 1,
      },
      title,
      type: { kind, name },
      requester,
      state,
      deleted: deleted === 1,
      createdAt,
    };
  });
}

/**
 * Does not check access itself: the route has already let the member through by way of
 * recordedApproval.
 */
function detailsFor(member: Member, id: string): ApprovalDetails {
  const approvals = approvalsWhere(sql`approvals.id = ${id}`);
  const [record] = asRecords(member, approvals);
  const [approval] = approvals;
  if (!record || !approval) throw new Error('It was there a moment ago.');
  const { decidedAt, rule, fields, approvers, suggested } = approval;
  // Left joins keep events that have no actor; their name comes back as null and actor becomes
  // null below. Ordering by rowKey keeps events in the order they were written, even when two
  // share a time.
  const events = all<Omit<ApprovalEvent, 'id' | 'actor'> & { rowKey: number; actorName: string | null }>(
    sql`select rowKey, kind, at, reason, displayName as actorName
        from approvalEvents left join memberships on memberships.id = actorId left join users on users.id = userId
        where approvalId = ${id} order by rowKey`,
  );
  return {
    ...record,
    decidedAt,
    rule,
    fields,
    approvers,
    suggested,
    events: events.map(({ rowKey, actorName, ...event }) => ({
      id: String(rowKey),
      ...event,
      actor: actorName === null ? null : { name: actorName },
    })),
  };
}

const ROWS_AT_ONCE = 200;

/** Page by page, so that nobody waits for a long record. */
async function spreadsheet(member: Member, filters: Filters, tz: string | undefined): Promise<Response> {
  // When the zone used is the one the device sent, times stand alone; otherwise the zone's name
  // follows each time.
  const zone = zoneFor(member, tz);
  // Without their device's, nobody knows whose clocks these are.
  const timeText = (time: string) =>
    clockTimeAt(Date.parse(time), zone).replace('T', ' ') + (zone === tz ? '' : ` ${zone}`);
  const language = languageOf(member.membershipId);
  const say = await wordsIn(language);
  const columns = COLUMNS.map((column) => say(column));
  // Where numbers have a comma, spreadsheet programs expect another mark between columns.
  const delimiter = new Intl.NumberFormat(language).format(1.5) === '1,5' ? ';' : ',';
  // These two variables live across calls of pull: where the next page begins, and whether the
  // header is still to be written.
  let before = filters.before;
  let isFirst = true;
  const body = new ReadableStream<Uint8Array>({
    // Runs again whenever the reader has room for more, and each run handles one page. Only one
    // page is held at a time, and nextTurn comes before each query.
    pull: async (stream) => {
      await nextTurn();
      const approvals = approvalsIn(member, { ...filters, before }, ROWS_AT_ONCE);
      const records = asRecords(member, approvals);
      const rows = approvals.map((approval, place) => asRow(approval, records[place], say, timeText));
      // Spreadsheet programs run what begins like a formula, and read other letters only after this mark.
      const options = { header: isFirst, bom: isFirst, columns, delimiter, escape_formulas: true };
      stream.enqueue(new TextEncoder().encode(stringify(rows, options)));
      isFirst = false;
      // Must follow the query and precede the next pull. Since createdAt is unique within an
      // organization, the strict comparison neither skips nor repeats a row at the page break.
      // With 450 requests the pages hold 200, 200 and 50, and the short one closes the stream;
      // with exactly 400 a third, empty page does.
      before = approvals.at(-1)?.createdAt;
      if (approvals.length < ROWS_AT_ONCE) stream.close();
    },
  });
  const headers = {
    'content-type': 'text/csv; charset=utf-8',
    'content-disposition': 'attachment; filename="approvals.csv"',
    'cache-control': 'no-store',
  };
  return new Response(body, { headers });
}

/**
 * The order must match the array that asRow returns, as rows are plain arrays without keys. A new
 * column needs an entry at the same position in both.
 */
const COLUMNS = [
  wordKey('Asked on'),
  wordKey('Title'),
  wordKey('Type'),
  wordKey('Asked by'),
  wordKey('Conversation'),
  wordKey('State'),
  wordKey('Decided on'),
  wordKey('First day'),
  wordKey('Last day'),
  wordKey('Details'),
  wordKey('Answers'),
  wordKey('Deleted from chat'),
];

function asRow(
  approval: StoredApproval,
  record: ApprovalRecord | undefined,
  say: Say,
  timeText: (time: string) => string,
): (string | null)[] {
  const { createdAt, title, type, requester, state, decidedAt, dates, fields, approvers } = approval;
  // Date ranges have their own two columns, and fields left empty are not listed. Dropping null
  // here also matters to valueText, which would read an empty yes or no field as No and fail on an
  // empty amount.
  const details = fields.filter(({ kind, value }) => kind !== 'date_range' && value !== null);
  return [
    timeText(createdAt),
    title,
    say(type.name as Word),
    requester.name,
    record?.conversation.title ?? null,
    say(approvalStateLabels[state]),
    decidedAt && timeText(decidedAt),
    dates?.from ?? null,
    dates?.to ?? null,
    details.map((field) => `${say(field.label as Word)}: ${valueText(field, say)}`).join('\n'),
    approvers
      .map(({ person, answer, reason }) =>
        [person.name, say(answer ? approverAnswerLabels[answer] : wordKey('Not answered')), reason]
          .filter(Boolean)
          .join(': '),
      )
      .join('\n'),
    record?.deleted ? say(wordKey('Yes')) : null,
  ];
}

/**
 * Expects a value that is not null. The kinds with a form of their own come first, then plain text
 * and numbers; the object that remains is an amount in hundredths, so 28900 with EUR becomes
 * 289.00 EUR.
 */
function valueText({ kind, value }: FilledApprovalField, say: Say): string {
  if (kind === 'yes_no') return value ? say(wordKey('Yes')) : say(wordKey('No'));
  if (kind === 'date_range') {
    const { from, to } = value as ApprovalDates;
    return say(wordKey('{from} to {to}'), { from, to });
  }
  if (typeof value !== 'object') return String(value);
  const { amount, currency } = value as ApprovalAmount;
  return `${(amount / 100).toFixed(2)} ${currency}`;
}

export const recordRoutes = [
  route('GET', '/approvals', { query: approvalListQuery }, ({ member, query }): ApprovalPage => {
    const { limit, ...filters } = query;
    // One row more than asked for tells whether another page exists. With a limit of 20 and 21
    // rows found, 20 are returned and next is the createdAt of the 20th; with 20 or fewer found,
    // next is null.
    const found = approvalsIn(member, filters, limit + 1);
    const page = found.slice(0, limit);
    return {
      data: asRecords(member, page),
      next: found.length > limit ? (page.at(-1)?.createdAt ?? null) : null,
    };
  }),
  // Before the route of single requests, whose ids stand in the same place.
  route(
    'GET',
    '/approvals/export.csv',
    { query: approvalListQuery.extend(ownDayQuery.shape) },
    ({ member, query }) => {
      // A limit in the query does not shorten the download: approvalsIn takes its limit as a
      // separate argument, and the spreadsheet reads on until a short page.
      const { tz, ...filters } = query;
      // Refused before the download begins.
      inTab(member, query.tab);
      return spreadsheet(member, filters, tz);
    },
  ),
  route('GET', '/approvals/:approval', { sees: { approval: recordedApproval } }, ({ member, approval }) =>
    detailsFor(member, approval.id),
  ),
];
