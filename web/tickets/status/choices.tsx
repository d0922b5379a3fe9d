/*
 * Controls for a ticket's status, priority and category, all built on the same props. They keep no
 * state of their own: a choice goes up through `choose`, comes back in `saving` while the request
 * runs, and is shown in place of the ticket's own value until then. Whoever renders them must
 * therefore clear `saving` when the request ends, or the ticket's value stays hidden.
 */
import type { Ticket } from '#shared/records/tickets.ts';
import type { TicketChange } from '#shared/rules/tickets.ts';
import { PRIORITIES, PRIORITY_LABELS, type Priority, STATUS_LABELS } from '#shared/vocabulary/tickets.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useCategories } from '#web/foundation/queries.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { InlineSelect } from './inline-select.tsx';

export type ChoiceProps = {
  ticket: Ticket;
  /** What was just chosen: it already shows while it is saved. */
  saving: TicketChange;
  /**
   * Locks the controls, so a second change cannot start before the first has ended.
   */
  isSaving: boolean;
  choose: (change: TicketChange) => void;
};

/**
 * The labels are functions so that translation happens at render, not once when the module loads.
 * Spam has no entry: for such a ticket none of the buttons is pressed, and pressing one moves it
 * out of spam.
 */
const STATUS_BUTTONS = [
  { status: 'needs_reply', label: () => translate(STATUS_LABELS.needs_reply) },
  { status: 'waiting', label: () => translate('Waiting') },
  { status: 'done', label: () => translate(STATUS_LABELS.done) },
] as const;

export function StatusButtons({ ticket, saving, isSaving, choose }: ChoiceProps) {
  const shown = saving.status ?? ticket.status;
  return (
    <div role="group" aria-label={translate('Status')} className={controls.segments}>
      {STATUS_BUTTONS.map(({ status, label }) => (
        <PlainButton
          key={status}
          aria-pressed={shown === status}
          disabled={!ticket.can.discuss || isSaving}
          onClick={() => choose({ status })}
        >
          {label()}
        </PlainButton>
      ))}
    </div>
  );
}

export function PrioritySelect({ ticket, saving, isSaving, choose }: ChoiceProps) {
  return (
    <InlineSelect
      label={translate('Priority')}
      value={saving.priority ?? ticket.priority}
      isOpen={ticket.can.discuss}
      isSaving={isSaving}
      onChoose={(priority) => choose({ priority: priority as Priority })}
    >
      {PRIORITIES.map((priority) => (
        <option key={priority} value={priority}>
          {translate(PRIORITY_LABELS[priority])}
        </option>
      ))}
    </InlineSelect>
  );
}

export function CategorySelect({ ticket: { category, can }, saving, isSaving, choose }: ChoiceProps) {
  // Empty while the list loads; the ticket's own category is still offered below.
  const categories = useCategories().data ?? [];
  // A category the ticket has but the list lacks is put in front of the others. Otherwise the
  // select would have no option for its value.
  const isListed = categories.some(({ id }) => id === category?.id);
  // Tests for the key, not the value, because null is a real choice here. If the ticket has
  // category 'a' and None is picked, `saving` is { categoryId: null }; with `??` the select would
  // jump back to 'a' until the save ends.
  const chosen = 'categoryId' in saving ? saving.categoryId : category?.id;
  return (
    <InlineSelect
      label={translate('Category')}
      value={chosen ?? ''}
      isOpen={can.discuss}
      isSaving={isSaving}
      onChoose={(id) => choose({ categoryId: id || null })}
    >
      <option value="">{translate('None')}</option>
      {[...(category && !isListed ? [category] : []), ...categories].map(({ id, name }) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </InlineSelect>
  );
}
