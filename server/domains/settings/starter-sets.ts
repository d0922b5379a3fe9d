/** Categories to begin with, each with a rule that files tickets under it by the words they mention. */
import type { Member } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { route } from '#server/core/routes.ts';
import { starterSetRule } from '#shared/rules/sorting-rules.ts';
import type { CategoryColour } from '#shared/vocabulary/categories.ts';
import type { StarterSet } from '#shared/vocabulary/sorting-rules.ts';
import { addCategory, categoriesOf } from './public/categories.ts';
import { addSortingRule, sortingRulesOf } from './public/sorting-rules.ts';

/**
 * The words of a rule are one string, parted by commas. Appointments and Invoices are in both
 * sets: who adds `accounting` to an empty organization gets 6 categories and 6 rules, and
 * `general` after that adds just Quotes and Problems, 2 of each, while the shared two keep their
 * first colours and words.
 */
const SETS: Record<StarterSet, readonly [name: string, color: CategoryColour, words: string][]> = {
  accounting: [
    ['Tax returns', 'plum', 'tax return, self assessment, tax bill, tax refund'],
    ['VAT', 'teal', 'VAT, sales tax'],
    ['Payroll', 'blue', 'payroll, payslip, wages, new starter, pension'],
    ['Bookkeeping', 'green', 'receipt, receipts, bank statement, expenses'],
    ['Invoices', 'amber', 'invoice, invoices, payment reminder'],
    ['Appointments', 'grey', 'appointment, reschedule'],
  ],
  general: [
    ['Appointments', 'blue', 'appointment, booking, reschedule'],
    ['Quotes', 'plum', 'quote, quotation, estimate'],
    ['Invoices', 'amber', 'invoice, invoices, refund, receipt'],
    ['Problems', 'red', 'complaint, broken, not working'],
  ],
};

export const starterSetRoute = route(
  'POST',
  '/rules/starter',
  { can: 'varno.manage', body: starterSetRule },
  ({ member, body }) =>
    write(() => {
      // Pages are told even when everything was there already and both counts stay 0.
      emit({ organizationId: member.organizationId }, { type: 'settings' });
      return addStarterSet(member, body.kind);
    }),
);

/** What is there under the same name stays as it is; answers how many of each were added. */
function addStarterSet(member: Member, kind: StarterSet): { categories: number; rules: number } {
  const { organizationId } = member;
  // Keyed in lower case, so a category that somebody called "vat" is taken for "VAT" and not
  // doubled. Both lookups are read once, which is enough because no name comes twice within a set.
  const categories = new Map(categoriesOf(organizationId).map(({ id, name }) => [name.toLowerCase(), id]));
  // Rules, unlike categories, are compared by their exact spelling.
  const rules = new Set(sortingRulesOf(organizationId).map(({ name }) => name));
  const added = { categories: 0, rules: 0 };
  for (const [name, color, words] of SETS[kind]) {
    const known = categories.get(name.toLowerCase());
    // A category that was there before lends its id to the new rule, which then files tickets
    // under it.
    const categoryId = known ?? addCategory(organizationId, { name, color });
    if (!known) added.categories += 1;
    // Comes after the category on purpose of order: a missing category is added even where a rule
    // of that name exists, and that rule is left as it was.
    if (rules.has(name)) continue;
    addSortingRule(
      organizationId,
      {
        name,
        runsOn: 'new_ticket',
        keepChecking: false,
        conditions: [{ field: 'subject_or_body', op: 'has_any_word', value: words }],
        actions: { categoryId },
      },
      'starter',
    );
    added.rules += 1;
  }
  return added;
}
