/** What approvers and requesters do with a request. Everything here is part of a write. */
import type { Member } from '#server/core/accounts.ts';
import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, type Sql, sql, update } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { setCardText, tellOfCard } from '#server/domains/chat/public/cards.ts';
import type { Approver } from '#shared/records/approvals.ts';
import type { ApprovalDecision, ApprovalRequesterAction } from '#shared/rules/approvals.ts';
import type { ApproverAnswer } from '#shared/vocabulary/approvals.ts';
import {
  type ApprovalDates,
  type ApprovalEventKind,
  type ApprovalRule,
  type ApprovalState,
  type FilledApprovalField,
  OPEN_APPROVAL_STATES,
} from '#shared/vocabulary/approvals.ts';
import { noteEvent, tellOfApprovals } from './events.ts';
import { isOpen, rightsTo, type StoredApproval, storedApproval, typeOf } from './requests.ts';
import { checkedFields } from './types.ts';

/** How a request stands by what its approvers answered; with nobody to answer it waits. */
export function stateBy(
  rule: ApprovalRule,
  answers: readonly (ApproverAnswer | null)[],
): Exclude<ApprovalState, 'cancelled'> {
  const [some, every] = [
    (answer: ApproverAnswer) => answers.includes(answer),
    (answer: ApproverAnswer) => answers.every((one) => one === answer),
  ];
  // Has to come first, because `every` is true for an empty list: without it a request with no
  // approvers would be approved under 'all' and declined under 'any'.
  if (answers.length === 0) return 'waiting';
  if (rule === 'any' ? some('approved') : every('approved')) return 'approved';
  // Under 'any' one no settles nothing while somebody else may still agree: ['declined', null]
  // falls through to 'waiting'. Under 'all' a single no is enough.
  if (rule === 'any' ? every('declined') : some('declined')) return 'declined';
  // Dates go before changes, so ['changes', 'dates'] gives 'dates_suggested'.
  if (some('dates')) return 'dates_suggested';
  return some('changes') ? 'changes_asked' : 'waiting';
}

/**
 * Ties an action to the right it needs, the answer stored for the approver and the event noted. An
 * `answer` of null puts the approver back among those who have not answered.
 */
type Answer = {
  right: keyof ReturnType<typeof rightsTo>;
  answer: ApproverAnswer | null;
  event: ApprovalEventKind;
};
const ANSWERS: Record<ApprovalDecision['action'], Answer> = {
  approve: { right: 'approve', answer: 'approved', event: 'approved' },
  decline: { right: 'decline', answer: 'declined', event: 'declined' },
  changes: { right: 'changes', answer: 'changes', event: 'changes_asked' },
  suggest_dates: { right: 'suggestDates', answer: 'dates', event: 'dates_suggested' },
  withdraw: { right: 'withdraw', answer: null, event: 'suggestion_withdrawn' },
};

/**
 * Written wherever a suggestion is over: accepted, turned down, withdrawn, overtaken by a resend
 * or by the end of the request. The four columns go together so that no part of an old suggestion
 * stays.
 */
const NO_SUGGESTION = {
  suggestedById: null,
  suggestedFrom: null,
  suggestedTo: null,
  suggestedNote: null,
};
const NO_ANSWER = { answer: null, reason: null, answeredAt: null };

const areSame = (a: ApprovalDates | null, b: ApprovalDates | null) => a?.from === b?.from && a?.to === b?.to;
const changedSince = () =>
  new Refusal(409, 'changed', 'This request has changed since you opened it. Look at it again.');

/**
 * Stores the answer of one approver and leaves the state to `settle`, which works it out from all
 * the answers. Nothing is written until the approver is found, a repeat is let go and an outdated
 * card is refused.
 */
export function decide(member: Member, id: string, decision: ApprovalDecision): void {
  const approval = storedApproval(id);
  const { membershipId } = member;
  const mine = approval.approvers.find(({ person }) => person.membershipId === membershipId);
  if (!mine) throw forbidden('Only those who were asked can answer.');
  const { right, answer, event } = ANSWERS[decision.action];
  const reason = reasonOf(decision);
  // The answer to a first attempt was lost. What says something else is not swallowed.
  if (mine.answer === answer && saysTheSame(approval, mine, decision, reason)) return;
  // Stands after the check for a repeat, so that a yes sent twice returns quietly even when the
  // first one closed the request. Accepting dates changes them without raising the version, which
  // is why dates sent along are compared as well.
  const hasChanged =
    decision.version !== approval.version || (decision.dates && !areSame(decision.dates, approval.dates));
  if (hasChanged || !rightsTo(approval, member)[right]) throw changedSince();

  // What somebody says of other dates stands with these.
  const given = { answer, reason: answer === 'dates' ? null : reason, answeredAt: answer && now() };
  // On a withdrawal `answer` is null and so is `answeredAt`, which leaves the approver as somebody
  // who has yet to answer.
  update('approvers', given, sql`approvalId = ${id} and membershipId = ${membershipId}`);
  if (decision.action === 'suggest_dates') {
    const { from, to } = decision;
    const suggestion = { suggestedFrom: from, suggestedTo: to, suggestedNote: reason };
    update('approvals', { suggestedById: membershipId, ...suggestion }, sql`id = ${id}`);
  } else if (decision.action === 'withdraw') {
    update('approvals', NO_SUGGESTION, sql`id = ${id}`);
  }
  noteEvent(approval, event, membershipId, reason);
  settle(approval);
  // `answer` is null for a withdrawal, of which the requester gets no notice.
  if (answer) tell(approval, membershipId, { approval_update: [approval.requesterId] });
}

function saysTheSame(
  { suggested }: StoredApproval,
  { reason }: Approver,
  decision: ApprovalDecision,
  said: string | null,
): boolean {
  // The caller has already found the stored answer equal to the new one, so here the words decide.
  // The same answer with another reason is no repeat.
  if (decision.action !== 'suggest_dates') return reason === said;
  return areSame(suggested, decision) && suggested?.note === said;
}

function reasonOf(decision: ApprovalDecision): string | null {
  // An empty note is stored as null, so that sending it again compares equal to a suggestion
  // without a note.
  if (decision.action === 'suggest_dates') return decision.note || null;
  return 'reason' in decision ? (decision.reason ?? null) : null;
}

/**
 * The cases share an order: what is done already passes quietly, what no longer fits is refused
 * with 409, and then the change is made.
 */
export function actAsRequester(member: Member, id: string, what: ApprovalRequesterAction): void {
  const approval = storedApproval(id);
  if (approval.requesterId !== member.membershipId) throw forbidden('Only who asked can do that.');
  const can = rightsTo(approval, member);
  switch (what.action) {
    case 'cancel':
      if (approval.state === 'cancelled') return;
      if (!can.cancel) throw changedSince();
      cancel(approval, member.membershipId);
      return;
    case 'accept_dates':
      // The answer to a first attempt was lost.
      if (!approval.suggested && areSame(approval.dates, what)) return;
      // The dates sent have to be those suggested at this moment. If 10 to 12 November is
      // suggested, a card that accepts 3 to 5 November is refused.
      if (!can.acceptDates || !areSame(approval.suggested, what)) throw changedSince();
      acceptDates(approval, what);
      return;
    case 'keep_dates':
      // An open request without a suggestion is already in the state that keeping the dates leads
      // to, so there is nothing to do.
      if (!approval.suggested && isOpen(approval)) return;
      if (!can.keepDates) throw changedSince();
      keepDates(approval);
      return;
    case 'resend':
      // The right is handed on and not checked here, because `resend` first has to compare the
      // fields to know a repeat when it sees one.
      resend(approval, can.resend, what);
  }
}

/** They count as the yes of whoever suggested them. All others who have to agree said yes to other days. */
function acceptDates(approval: StoredApproval, { from, to }: ApprovalDates): void {
  const { id, requesterId, suggestedById, rule } = approval;
  const fields = approval.fields.map(
    (field): FilledApprovalField => (field.kind === 'date_range' ? { ...field, value: { from, to } } : field),
  );
  update('approvals', { fields: JSON.stringify(fields), ...NO_SUGGESTION }, sql`id = ${id}`);
  // The order matters: under 'all' every answer is wiped and then the yes of the suggester is set,
  // which the other way round would be wiped too. Under 'any' that yes is enough, so the other
  // answers can stay.
  if (rule === 'all') update('approvers', NO_ANSWER, sql`approvalId = ${id}`);
  update(
    'approvers',
    { answer: 'approved', reason: null, answeredAt: now() },
    sql`approvalId = ${id} and membershipId = ${suggestedById}`,
  );
  noteEvent(approval, 'dates_accepted', requesterId);
  settle(approval);
  // Reaches somebody only under 'all', while others have still to answer. Once `settle` has
  // approved the request, `askAgain` returns without telling anyone.
  askAgain(approval);
}

/** Whoever suggested others has to answer for these. */
function keepDates(approval: StoredApproval): void {
  const { id, requesterId, suggestedById } = approval;
  update('approvals', NO_SUGGESTION, sql`id = ${id}`);
  update('approvers', NO_ANSWER, sql`approvalId = ${id} and membershipId = ${suggestedById}`);
  noteEvent(approval, 'dates_kept', requesterId);
  settle(approval);
  // The other approvers keep the answers they gave, as the dates they answered for have not
  // changed. So just the one who suggested is asked again.
  tell(approval, requesterId, { approval: suggestedById ? [suggestedById] : [] });
}

type Resending = Extract<ApprovalRequesterAction, { action: 'resend' }>;

/** With other words, for which nobody has answered yet. */
function resend(approval: StoredApproval, canResend: boolean, { title, values, version }: Resending): void {
  const { id, requesterId } = approval;
  const type = typeOf(approval);
  // Stays empty when the request has no type to check the values against, and is then refused
  // further down.
  const fields = type && JSON.stringify(checkedFields(type, values));
  const isThere = title === approval.title && fields === JSON.stringify(approval.fields);
  // A resend raises the version by one, so its repeat still carries the number before: 1 is sent
  // while 2 is stored, with the same title and fields. The version check below would refuse it.
  if (isThere && version === approval.version - 1) return;
  if (!fields || !canResend || version !== approval.version) throw changedSince();
  // The new version is what makes `decide` turn down an answer from a card that shows the old
  // words.
  update('approvals', { title, fields, version: version + 1, ...NO_SUGGESTION }, sql`id = ${id}`);
  update('approvers', NO_ANSWER, sql`approvalId = ${id}`);
  setCardText(id, title);
  noteEvent(approval, 'resent', requesterId);
  settle(approval);
  askAgain(approval);
}

/**
 * `actorId` is null when another program cancels and names no colleague.
 */
function cancel(approval: StoredApproval, actorId: string | null): void {
  noteEvent(approval, 'cancelled', actorId);
  end(approval, 'cancelled');
}

/**
 * `settle`, `cancel` and `decideElsewhere` all close a request here, so each gets its `decidedAt`,
 * loses an open suggestion and is told of in the same way.
 */
function end(approval: StoredApproval, state: ApprovalState): void {
  const { id, organizationId } = approval;
  update('approvals', { state, decidedAt: now(), ...NO_SUGGESTION }, sql`id = ${id}`);
  tellOf(approval);
  tellOfEnd('approval', { organizationId, approvalId: id });
}

type DecidedElsewhere = {
  state: 'approved' | 'declined' | 'cancelled';
  /** The colleague who decided it, where it is one. */
  byId: string | null;
  reason: string | null;
};

/** In another program, which asked for it here. Whoever was asked has answered so; the others are not waited for. */
export function decideElsewhere(id: string, { state, byId, reason }: DecidedElsewhere): void {
  // The same outcome told twice passes quietly, while a different one after the end is refused.
  const approval = storedApproval(id);
  if (approval.state === state) return;
  if (!isOpen(approval)) throw changedSince();
  if (state === 'cancelled') {
    cancel(approval, byId);
    return;
  }
  const given = { answer: state, reason, answeredAt: now() };
  // When `byId` is null this matches no row, since nothing equals null in SQL. The outcome is then
  // kept in the event and the state alone.
  update('approvers', given, sql`approvalId = ${id} and membershipId = ${byId}`);
  noteEvent(approval, state, byId, reason);
  // Goes past `settle`, which under 'all' would go on waiting for the others.
  end(approval, state);
  // What nobody here has said, the other program tells.
  if (byId) tell(approval, byId, { approval_update: [approval.requesterId] });
}

/** Nobody can answer what is not there any more. */
export function cancelDeleted(messageId: string, deletedById: string): void {
  // An approval has the id of its chat message, so no row means that the message carried no
  // request.
  if (!get(sql`select 1 from approvals where id = ${messageId}`)) return;
  const approval = storedApproval(messageId);
  if (isOpen(approval)) cancel(approval, deletedById);
  else tellOfApprovals(approval.organizationId);
}

/** Somebody has left the team: they need no answer, and give none any more. */
export function endRequestsOf(membershipId: string): void {
  const openWhere = (condition: Sql) =>
    all<{ id: string }>(
      sql`select id from approvals where ${condition} and state in ${anyOf(OPEN_APPROVAL_STATES)}`,
    ).map(({ id }) => storedApproval(id));
  for (const own of openWhere(sql`requesterId = ${membershipId}`)) cancel(own, membershipId);
  // An answer given before leaving goes on counting, so only requests that still lack one from
  // this person are looked at again.
  const asked = sql`select approvalId from approvers where membershipId = ${membershipId} and answer is null`;
  openWhere(sql`id in (${asked})`).forEach(settle);
}

/**
 * Brings the state in line with the answers. A decision ends what was suggested besides. Where one yes is enough, nobody
 * waits for those who have left; where all have to agree, their leaving is no yes.
 */
function settle(approval: StoredApproval): void {
  const { id, rule } = approval;
  // Read again because the callers have just written answers that the `approval` they hand in does
  // not show.
  const { approvers } = storedApproval(id);
  // Left out are those who went without an answer, unless all have to agree. Under 'any',
  // ['declined', null] shrinks to ['declined'] and is declined; under 'all' the null stays and the
  // request waits. If nobody is left to count, `stateBy` says 'waiting'.
  const counted = approvers.filter(({ answer, hasLeft }) => answer !== null || !hasLeft || rule === 'all');
  const state = stateBy(
    rule,
    counted.map(({ answer }) => answer),
  );
  if (!OPEN_APPROVAL_STATES.includes(state)) {
    end(approval, state);
    return;
  }
  update('approvals', { state }, sql`id = ${id}`);
  tellOf(approval);
}

/**
 * `revision` goes up with each change told from here, unlike `version`, which approvers have to
 * match and which a resend raises.
 */
function tellOf({ id, organizationId }: Pick<StoredApproval, 'id' | 'organizationId'>): void {
  run(sql`update approvals set revision = revision + 1 where id = ${id}`);
  tellOfCard({ name: 'approval', recordId: id });
  tellOfApprovals(organizationId);
}

function askAgain({ id, requesterId }: StoredApproval): void {
  // The caller's copy is from before the change, so state and answers are read anew to find who
  // has yet to answer.
  const approval = storedApproval(id);
  if (!isOpen(approval)) return;
  const waiting = approval.approvers.filter(({ answer }) => answer === null);
  tell(approval, requesterId, { approval: waiting.map(({ person }) => person.membershipId) });
}

const tell = (
  { id: messageId, organizationId }: StoredApproval,
  actorId: string,
  to: Parameters<typeof notify>[0]['to'],
) => notify({ organizationId, actorId, messageId, to });
