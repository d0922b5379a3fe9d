/** What a sorting rule does, in one sentence. */
import type { SortingRule } from '#shared/records/tickets.ts';
import type { RuleCondition } from '#shared/rules/sorting-rules.ts';
import { RULE_FIELD_LABELS } from '#shared/vocabulary/sorting-rules.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { translate } from '#web/foundation/words.ts';

type Named = { id: string; name: string };

/** What rules name by its id. */
export type RuleNames = {
  categories: readonly Named[];
  people: readonly { membershipId: string; name: string }[];
  mailboxes: readonly Named[];
};

/**
 * Conditions are taken as readonly, so constant lists fit as well as those of a stored rule.
 */
type SentenceRule = Pick<SortingRule, 'runsOn' | 'actions'> & { conditions: readonly RuleCondition[] };

export function sortingRuleSentence(
  { runsOn, conditions, actions }: SentenceRule,
  { categories, people, mailboxes }: RuleNames,
): string {
  const { categoryId, assigneeMembershipId, priority, askKettoAi, status } = actions;
  // Undefined both when the rule sets no category and when its id is not in the list. The check on
  // `categoryId` further down tells the two apart: no phrase at all, or “a removed category”. The
  // person works the same way.
  const category = categories.find(({ id }) => id === categoryId)?.name;
  const person = people.find(({ membershipId }) => membershipId === assigneeMembershipId)?.name;
  // The part after the bar does not reach the English sentence, which begins “When it comes
  // from…”.
  const lead =
    runsOn === 'every_customer_email'
      ? translate('On every email from the customer, when')
      : translate('When|if');
  const when = conditions
    .map((condition) => conditionText(condition, mailboxes))
    .join(` ${translate('and')} `);
  // An unset action leaves null, undefined or false, which the filter drops so that no stray comma
  // appears. The phrases follow the order written here, not that of the keys in `actions`.
  const then = [
    categoryId && translate('file it under {name}', { name: category ?? translate('a removed category') }),
    assigneeMembershipId && translate('give it to {name}', { name: person ?? translate('someone who left') }),
    priority &&
      translate('make it {priority} priority', {
        priority: translate(PRIORITY_LABELS[priority]).toLowerCase(),
      }),
    askKettoAi && translate('let Halvo Qimo file it'),
    status === 'spam' && translate('mark it as spam'),
    status === 'done' && translate('mark it done'),
  ].filter(Boolean);
  return `${lead} ${when}: ${then.join(', ')}.`;
}

/**
 * Words one condition to fit after “when” or “and”. A mailbox condition holds an id, so its value
 * is looked up and not shown as it is.
 */
function conditionText({ field, op, value }: RuleCondition, mailboxes: readonly Named[]): string {
  if (field === 'mailbox') {
    const mailbox = mailboxes.find(({ id }) => id === value)?.name ?? translate('a removed mailbox');
    return translate('it reaches {mailbox}', { mailbox });
  }
  if (field === 'from') {
    if (op === 'ends_with') return translate('it comes from @{domain}', { domain: value.replace(/^@/, '') });
    if (op === 'is') return translate('it comes from {value}', { value });
    return translate('the sender’s address contains “{value}”', { value });
  }
  // Lowercased because the label stands in mid-sentence, as in “the subject mentions any of: tax,
  // VAT”.
  const name = translate(RULE_FIELD_LABELS[field]).toLowerCase();
  return op === 'has_any_word'
    ? translate('the {field} mentions any of: {value}', { field: name, value })
    : translate('the {field} contains “{value}”', { field: name, value });
}
