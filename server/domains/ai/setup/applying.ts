/** Brings an approved set-up into the app: it adds what is missing there, and never changes or removes anything. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { fillMailboxes, mailboxNamed } from '#server/domains/mail/public/filling.ts';
import { everyoneWho, memberName } from '#server/domains/people/public/members.ts';
import { addCategory, categoriesOf } from '#server/domains/settings/public/categories.ts';
import { saveReply, teamReplies } from '#server/domains/settings/public/saved-replies.ts';
import { addSortingRule, sortingRulesOf } from '#server/domains/settings/public/sorting-rules.ts';
import { changeSettings, settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { QimoSetup, SetupApplied, SetupContent } from '#shared/records/qimo-setup.ts';
import { applyRule } from '#shared/rules/form.ts';
import { type SetupDocument, setupDocumentRule } from '#shared/rules/qimo-setup.ts';
import { CATEGORY_NAME_MAX } from '#shared/vocabulary/categories.ts';
import type { SetupAppliedKind } from '#shared/vocabulary/qimo-setup.ts';
import { SAVED_REPLY_LIMITS } from '#shared/vocabulary/saved-replies.ts';
import { RULE_LIMITS } from '#shared/vocabulary/sorting-rules.ts';
import { changeSetup, rowOf, type SetupRow, setupWith, writtenOf } from './setups.ts';

/** Once it is approved, the same press again answers what the first one did. */
export function approveSetup(member: Member, id: string): { setup: QimoSetup; applied: SetupApplied } {
  // Reading the state, adding everything and noting it as approved belong to one write, so that a
  // second press finds the row either untouched or finished.
  return write(() => {
    const row = rowOf(id);
    // Comes before the other checks, since an approved setup is no longer a draft and would be
    // refused by the next one.
    if (row.status === 'approved' && row.applied !== null) {
      return { setup: setupWith(id), applied: JSON.parse(row.applied) as SetupApplied };
    }
    if (row.status !== 'draft') throw notNow('Another setup has taken the place of this one.');
    if (row.work !== 'idle' || row.stage !== 'complete') throw notNow('This setup is still being written.');
    // Throws if the content does not pass the rule, and does so before `apply` has added anything.
    const document = documentOf(row, member);
    const applied = apply(member, document);
    const at = now();
    // Stores the checked document, now with its `appliedAt`. `applyAgain` works from this copy and
    // not from the content it was made of.
    changeSetup(row, {
      status: 'approved',
      document: JSON.stringify({ ...document, appliedAt: at }),
      applied: JSON.stringify(applied),
      appliedAt: at,
    });
    return { setup: setupWith(id), applied };
  });
}

/**
 * Adds again what has gone missing since, also what somebody removed on purpose, because `apply`
 * goes only by what is there now. If nothing is missing, `added` comes back empty and replaces the
 * earlier result.
 */
export function applyAgain(member: Member, id: string): { applied: SetupApplied } {
  return write(() => {
    const row = rowOf(id);
    if (row.document === null) throw notNow('This setup has not been approved yet.');
    const applied = apply(member, JSON.parse(row.document) as SetupDocument);
    changeSetup(row, { applied: JSON.stringify(applied), appliedAt: now() });
    return { applied };
  });
}

const notNow = (message: string) => new Refusal(409, 'changed', message);

const kept = <Item extends { include: boolean }>(items: readonly Item[]): Item[] =>
  items.filter(({ include }) => include);

/** What the person keeps of it. */
function documentOf(row: SetupRow, { membershipId }: Member): SetupDocument {
  // Categories and saved replies are copied field by field, which leaves `include` behind. Every
  // rule gets `keepChecking: false`, whatever the content holds.
  const { title, content } = writtenOf(row);
  const by = get<{ name: string }>(sql`select ${memberName(sql`${membershipId}`)} as name`);
  const document = {
    version: 2,
    id: row.id,
    title,
    approvedAt: now(),
    approvedBy: by?.name ?? '',
    appliedAt: null,
    categories: kept(content.varnoCategories).map(({ name, color }) => ({ name, color })),
    rules: kept(content.varnoRules).map((rule) => ({ ...rule, keepChecking: false })),
    savedReplies: kept(content.savedReplies).map(({ name, text }) => ({ name, text })),
    ...settingsFrom(content),
    forYou: content.forYou,
  };
  // The document is checked as a whole, and only the checked value goes on. The failures are
  // written to the log, while the person gets a general message.
  const checked = applyRule(setupDocumentRule, document);
  if (checked.ok) return checked.value;
  console.error(`A set-up cannot be applied: ${JSON.stringify(checked.failures)}`);
  throw notNow('Something in this setup cannot be used. Change it, or leave parts out.');
}

function settingsFrom({ varno }: SetupContent) {
  // If the part is absent or was not included, all five are undefined and each setting below
  // becomes null, which `apply` takes as nothing to set.
  const { shareEvenly, signature, hours, acknowledgement, acknowledgementOutOfHours } = varno?.include
    ? varno
    : {};
  // `||` turns an empty text into null, whereas `??` keeps a `false` of `shareEvenly`. A text for
  // out of hours counts only along with the main acknowledgement; without that one the whole is
  // null.
  return {
    shareEvenly: shareEvenly ?? null,
    signature: signature || null,
    acknowledgement: acknowledgement
      ? { text: acknowledgement, outOfHoursText: acknowledgementOutOfHours || null }
      : null,
    hours: hours ?? null,
  };
}

/** However somebody writes it. */
const byName = <Item extends { name: string }>(items: readonly Item[]) =>
  new Map(items.map((item) => [item.name.trim().toLowerCase(), item]));

/** Part of a write. */
function apply(member: Member, document: SetupDocument): SetupApplied {
  // Categories have to come before rules, which look up their category's id by name. Names are
  // compared without regard to case, and whatever is found is left as it is.
  const { organizationId } = member;
  const added: SetupApplied['added'] = {};
  // A kind gets an entry only once something was added, so a missing key means none.
  const count = (kind: SetupAppliedKind, number = 1) => {
    if (number > 0) added[kind] = (added[kind] ?? 0) + number;
  };
  const notes: string[] = [];

  const hasCategory = byName(categoriesOf(organizationId));
  for (const { name: whole, color } of document.categories) {
    // Shortened before it is compared, because the short name is what gets stored; the long one
    // would not be found the next time and would be added again. Trimming comes last, since a cut
    // can end on a space: `Post office` cut to 5 characters leaves `Post`.
    const name = whole.slice(0, CATEGORY_NAME_MAX).trim();
    if (hasCategory.has(name.toLowerCase())) continue;
    // Entered at once, so that a second category of this name is skipped and the rules below find
    // the new id.
    hasCategory.set(name.toLowerCase(), { id: addCategory(organizationId, { name, color }), name });
    count('varnoCategories');
  }

  const hasRule = new Set(byName(sortingRulesOf(organizationId)).keys());
  for (const rule of document.rules) {
    const name = rule.name.slice(0, RULE_LIMITS.name).trim();
    if (hasRule.has(name.toLowerCase())) continue;
    const { conditions, category, status, priority, askKettoAi, keepChecking, runsOn } = rule;
    const categoryId = category === null ? null : (hasCategory.get(category.toLowerCase())?.id ?? null);
    // The document names a mailbox in words, and that name is looked up here. One condition
    // without a mailbox leaves out the whole rule, since without that condition it would catch
    // other e-mails than were approved.
    const named = conditions.map(({ field, op, value }) =>
      field === 'mailbox'
        ? { field, op: 'is' as const, value: mailboxNamed(organizationId, value) ?? '' }
        : { field, op, value },
    );
    if (named.some(({ value }) => value === '')) {
      notes.push(`The rule “${name}” was left out: there is no mailbox with that name.`);
      continue;
    }
    // A rule that also sets a status or a priority, or asks the AI, stays and merely loses its
    // category.
    if (!categoryId && !status && !priority && !askKettoAi) {
      notes.push(`The rule “${name}” was left out: its category was not kept, so it would do nothing.`);
      continue;
    }
    const actions = { categoryId, status, priority, askKettoAi };
    addSortingRule(
      organizationId,
      { name, conditions: named, actions, keepChecking, runsOn },
      'halvo_qimo_setup',
    );
    // Only rules that were added count as taken, so a later one can still use the name of one that
    // was left out.
    hasRule.add(name.toLowerCase());
    count('varnoRules');
  }

  const hasReply = byName(teamReplies(organizationId));
  for (const { name: whole, text } of document.savedReplies) {
    const name = whole.slice(0, SAVED_REPLY_LIMITS.name).trim();
    // The same text under another name also counts as present. Texts have to be exactly equal,
    // unlike names.
    if (hasReply.has(name.toLowerCase()) || [...hasReply.values()].some((reply) => reply.text === text))
      continue;
    saveReply({ organizationId, membershipId: null }, { name, text });
    // Nothing here reads the id, so it can stay empty. The name and text are needed to recognize a
    // repeat further down the document.
    hasReply.set(name.toLowerCase(), { id: '', name, text });
    count('savedReplies');
  }

  // Settings are touched only where nobody has chosen yet: `assignment` is still `none`, or
  // `hours` is still null. The team for sharing evenly is whoever has `ticket.work` at this
  // moment.
  const { assignment, hours } = settingsOf(organizationId);
  if (document.shareEvenly && assignment === 'none') {
    const teamMembershipIds = everyoneWho('ticket.work', organizationId);
    changeSettings(member, { assignment: 'share_evenly', teamMembershipIds });
    count('varnoSettings');
  }
  if (document.hours && hours === null) {
    changeSettings(member, { hours: document.hours });
    count('hours');
  }
  // Gives back how many mailboxes it filled, and `count` passes over a zero.
  const filled = fillMailboxes(organizationId, document);
  count('signatures', filled.signatures);
  count('acknowledgements', filled.acknowledgements);
  // Sent once after all changes, also when nothing was added.
  emit({ organizationId }, { type: 'settings' });
  return { added, notes };
}
