/** All that waits for a decision, as one person sees it. It asks no AI engine. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { sql } from '#server/core/database.ts';
import { inParts } from '#server/core/turns.ts';
import { everyoneWho, namedMembers } from '#server/domains/people/public/members.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { qimoDrafts } from '#server/domains/tickets/public/drafting.ts';
import type { QimoReview, ReviewGroup } from '#shared/records/qimo-reviews.ts';
import type { ReviewQuery } from '#shared/rules/qimo-reviews.ts';
import { fillPlaceholders, wordKey } from '#shared/words.ts';
import { finishedTickets } from './finished.ts';
import { type Found, groupOf, type Look, MOST_LISTED } from './groups.ts';
import { ownersToChoose } from './owners.ts';
import { rulesAgainst, suspectedSpam } from './spam.ts';
import { urgentTickets, watchedTickets } from './watching.ts';

/** Everybody's pages ask each minute, so other requests get their turn in between. */
export async function reviewFor(member: Member, { scope }: ReviewQuery): Promise<QimoReview> {
  const isMine = scope === 'mine';
  const pause = inParts();
  // `whose` narrows by assignee and `visible` by what the member may see. They are separate
  // conditions, so a query that leaves out `visible` would show tickets from closed mailboxes.
  const whose = isMine ? sql`assigneeId = ${member.membershipId}` : sql`true`;
  const look: Look = { member, visible: visibleTickets(member), whose, pause };
  // Taken before the first query, so whatever changes during the pauses is later than this time.
  const generatedAt = now();
  const canMakeRules = member.permissions.includes('varno.manage');
  const groups: ReviewGroup[] = draftsToCheck(look);
  await pause();
  const finished = await finishedTickets(look);
  groups.push(...groupOf(look, 'thanks', finished));
  await pause();
  const spam = suspectedSpam(look);
  // Without the permission, or without suspects, the queries behind the proposals are not run at
  // all.
  const rules = canMakeRules && spam.length > 0 ? rulesAgainst(member, idsOf(spam)) : [];
  groups.push(...groupOf(look, 'spam', spam, rules));
  await pause();
  // A finished or suspected ticket should not also ask for an owner or count as urgent, so both
  // searches have to come before those two steps.
  const others = new Set([...idsOf(finished), ...idsOf(spam)]);
  // What somebody has needs no owner.
  const { clear, unclear } = isMine ? { clear: [], unclear: [] } : await ownersToChoose(look, others);
  groups.push(...groupOf(look, 'owners', clear), ...groupOf(look, 'owners_unclear', unclear));
  // Calling `watchedTickets` only prepares functions. Each queries when it is called, which lets
  // the pause fall between the queries.
  for (const watched of watchedTickets(look)) {
    await pause();
    groups.push(...watched());
  }
  const { organizationId } = member;
  const hasOwners = clear.length + unclear.length > 0;
  return {
    generatedAt,
    groups,
    exceptions: urgentTickets(look, others),
    people: hasOwners ? byName(namedMembers(organizationId, everyoneWho('ticket.work', organizationId))) : [],
    canMakeRules,
  };
}

const idsOf = (found: readonly Found[]) => found.map(({ ticketId }) => ticketId);
const byName = <Named extends { name: string }>(people: readonly Named[]) =>
  people.toSorted((one, other) => one.name.localeCompare(other.name));

function draftsToCheck(look: Look): ReviewGroup[] {
  // The drafts are split into two groups below. One more than twice the limit means that, if all
  // these rows come back, at least one group has more than `MOST_LISTED`.
  const drafts = qimoDrafts(look.member, look.whose, 2 * MOST_LISTED + 1);
  const found = drafts.map(({ ticketId, id, updatedAt, text, savedReply, ...draft }) => {
    const [noReply, isOutdated, isUnsure] = [
      draft.noReply === 1,
      draft.outdated === 1,
      draft.confident === 0,
    ];
    const basis = savedReply
      ? fillPlaceholders(wordKey('From the saved reply “{savedReply}”'), { savedReply })
      : `“${beginningOf(text)}”`;
    // An outdated draft needs a person in any case, an unsure one only when `noReply` is not set.
    // So `confident` 0 with `noReply` 1 still counts as ready, unless the customer wrote again.
    return {
      ticketId,
      draft: { id, updatedAt, noReply, text },
      needsPerson: isOutdated || (isUnsure && !noReply),
      reason: isOutdated
        ? wordKey('The customer wrote again after this draft')
        : isUnsure
          ? wordKey('A person should rather write this one')
          : basis,
    };
  });
  // The order of `[true, false]` decides which list is which. `needsPerson` has done its work then
  // and is taken off before the drafts go on.
  const [toCheck, ready] = [true, false].map((needs) =>
    found.filter(({ needsPerson }) => needsPerson === needs).map(({ needsPerson: _here, ...draft }) => draft),
  );
  return [...groupOf(look, 'drafts', ready ?? []), ...groupOf(look, 'drafts_check', toCheck ?? [])];
}

const LONGEST_BEGINNING = 90;

/**
 * Cuts to 270 characters first, so that a very long text is not searched whole for white space. A
 * text of 100 letters becomes its first 90 and an ellipsis. The cut can split an emoji in two, and
 * `toWellFormed` replaces the half that is left.
 */
function beginningOf(text: string): string {
  const words = text
    .slice(0, 3 * LONGEST_BEGINNING)
    .replace(/\s+/g, ' ')
    .trim();
  return words.length > LONGEST_BEGINNING ? `${words.slice(0, LONGEST_BEGINNING).toWellFormed()}…` : words;
}
