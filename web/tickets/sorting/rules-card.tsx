/*
 * Lists the sorting rules with what each does in a sentence, or offers starter sets while there
 * are none. The card keeps which rule is open in the editor and hands the list and the empty state
 * callbacks to open it. Moving a rule and turning it on or off go through one shared mutation in
 * the list, while deleting has its own and waits for a confirmation. People who may not manage
 * rules see the same texts without the buttons.
 */
import { useMutation } from '@tanstack/react-query';
import { ArrowDown, ArrowUp, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { SortingRule } from '#shared/records/tickets.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCategories, useMailboxes, usePeople, useRules } from '#web/foundation/queries.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { addStarterSet, changeRule, deleteRule } from './queries.ts';
import { SortingRuleEditor } from './rule-editor.tsx';
import { type RuleNames, sortingRuleSentence } from './rule-sentence.ts';
import style from './rules-card.module.css';
import type { CardProps } from './sharing-card.tsx';

/** The editor's rule; null for a new one. */
type Edited = { rule: SortingRule | null };

export function SortingRulesCard({ manages }: CardProps) {
  const { data: rules, error } = useRules();
  // Has three states: null means the editor is closed, `{ rule: null }` that it is open for a new
  // rule, and `{ rule }` that it is open for that one. A bare rule or null could not tell the
  // first two apart.
  const [edited, setEdited] = useState<Edited | null>(null);
  // What a colleague changes meanwhile stays, unless one changes that, too.
  const newest = rules?.find(({ id }) => id === edited?.rule?.id);
  // The error and the rules do not exclude each other: if loading fails while earlier rules are
  // still there, both show. The skeleton needs neither to be present. When the edited rule is no
  // longer in the list, the editor falls back to the copy taken on opening, so it does not turn
  // into a form for a new rule.
  return (
    <section tabIndex={-1} className={panel.panel} aria-labelledby="rules">
      <header className={panel.head}>
        <h2 id="rules" className={style.heading}>
          {translate('Rules')}
        </h2>
        {manages && rules && rules.length > 0 && (
          <Button size="sm" variant="secondary" onClick={() => setEdited({ rule: null })}>
            {translate('Add a rule')}
          </Button>
        )}
      </header>
      {error && (
        <div className={style.error}>
          <ErrorNotice error={error} />
        </div>
      )}
      {!rules && !error && <SkeletonRows rows={3} />}
      {rules?.length === 0 && <NoRules manages={manages} onWrite={() => setEdited({ rule: null })} />}
      {rules && rules.length > 0 && (
        <RuleList rules={rules} manages={manages} onEdit={(rule) => setEdited({ rule })} />
      )}
      {edited && <SortingRuleEditor rule={newest ?? edited.rule} onClose={() => setEdited(null)} />}
    </section>
  );
}

function NoRules({ manages, onWrite }: CardProps & { onWrite: () => void }) {
  const toast = useToast();
  // Serves both starter buttons; its `variables` hold the kind that was last asked for, which
  // tells them apart.
  const starting = useMutation({
    mutationFn: addStarterSet,
    // The counts come from the answer to the request, not from the lists on screen.
    onSuccess: ({ categories, rules }) =>
      toast(translate('Added {categories} categories and {rules} rules', { categories, rules })),
  });
  // Builds the shared props of a starter button. While one set is being added, both buttons are
  // disabled so that a second set cannot be started on top, but just the clicked one shows as
  // busy: after `mutate('general')`, the accounting button is disabled and not busy.
  const starter = (kind: 'accounting' | 'general') => ({
    variant: 'secondary' as const,
    busy: starting.isPending && starting.variables === kind,
    disabled: starting.isPending,
    onClick: () => starting.mutate(kind),
  });
  return (
    <>
      {starting.error && (
        <div className={style.error}>
          <ErrorNotice error={starting.error} />
        </div>
      )}
      <EmptyState
        tint="lilac"
        title={translate('No rules yet')}
        text={translate(
          'Rules file new tickets under a category, hand them to someone, or put junk aside. The starter sets look for words like “tax return”, “invoice” or “appointment”; change them as you like.',
        )}
        action={
          manages && (
            <div className={style.starters}>
              <Button {...starter('accounting')}>
                {translate('Start with an accounting vavado’s rules')}
              </Button>
              <Button {...starter('general')}>{translate('A general vavado’s')}</Button>
              <Button variant="ghost" onClick={onWrite}>
                {translate('Write my own')}
              </Button>
            </div>
          )
        }
      />
    </>
  );
}

type RuleListProps = CardProps & { rules: readonly SortingRule[]; onEdit: (rule: SortingRule) => void };

/**
 * Moving a rule exchanges the stored positions of two neighbours, not their indexes in the list.
 * If the rule at position 20 moves up past one at 10, it is sent 10 and the other 20, and the
 * remaining rules need no change. The index `place` merely finds the neighbour.
 */
function RuleList({ rules, manages, onEdit }: RuleListProps) {
  // The rule waiting for a yes to its deletion; null keeps the dialog closed. The whole rule is
  // held, not its id, so the dialog can name it without looking it up in the list.
  const [leaving, setLeaving] = useState<SortingRule | null>(null);
  // Takes the work itself as its variable, so that moves and switches share one pending state and
  // one error. While any of them runs, the move and switch buttons of all rows are disabled; a
  // second swap would otherwise start from positions that are about to change.
  const changing = useMutation({ mutationFn: (change: () => Promise<unknown>) => change() });
  // The dialog closes on success alone. After a failure it stays open with the error in it, and
  // confirming again repeats the request.
  const deleting = useMutation({ mutationFn: deleteRule, onSuccess: () => setLeaving(null) });
  // Fetched once for the whole list and passed to each sentence. Until a list has loaded it is
  // empty, which the sentence treats like names that are gone.
  const names: RuleNames = {
    categories: useCategories().data ?? [],
    people: usePeople().data ?? [],
    mailboxes: useMailboxes().data ?? [],
  };
  // The work is handed over as a function, so its requests start when the mutation runs it and not
  // before.
  const change = (work: () => Promise<unknown>) => {
    changing.mutate(work);
  };
  /** Each of the two takes the other's place. */
  const swap = (rule: SortingRule, neighbour: SortingRule | undefined) =>
    neighbour &&
    change(() =>
      Promise.all([
        changeRule(rule.id, { position: neighbour.position }),
        changeRule(neighbour.id, { position: rule.position }),
      ]),
    );
  return (
    <>
      {changing.error && (
        <div className={style.error}>
          <ErrorNotice error={changing.error} />
        </div>
      )}
      <ol className={style.rules}>
        {rules.map((rule, place) => {
          // At the first row `rules[place - 1]` is undefined, and so is `rules[place + 1]` at the
          // last. The buttons are disabled there, and `swap` does nothing without a neighbour.
          const { id, name, enabled, source, keepChecking, matched } = rule;
          return (
            <li key={id} className={enabled ? undefined : style.off}>
              <div className={style.about}>
                <p>
                  <b dir="auto">{name}</b> {!enabled && translate('(off)')}{' '}
                  {source === 'halvo_qimo_habit' && (
                    <Badge tone="lilac">{translate('Set up by Halvo Qimo from your habit')}</Badge>
                  )}
                </p>
                <p>
                  {sortingRuleSentence(rule, names)} {keepChecking && translate('Then keep checking.')}
                </p>
                <small>{matchedText(matched)}</small>
              </div>
              {manages && (
                <div className={style.actions}>
                  <IconButton
                    size="sm"
                    label={translate('Move {name} up', { name })}
                    icon={<ArrowUp />}
                    disabled={place === 0 || changing.isPending}
                    onClick={() => swap(rule, rules[place - 1])}
                  />
                  <IconButton
                    size="sm"
                    label={translate('Move {name} down', { name })}
                    icon={<ArrowDown />}
                    disabled={place === rules.length - 1 || changing.isPending}
                    onClick={() => swap(rule, rules[place + 1])}
                  />
                  <Button
                    size="sm"
                    variant="ghost"
                    disabled={changing.isPending}
                    onClick={() => change(() => changeRule(id, { enabled: !enabled }))}
                  >
                    {enabled ? translate('Turn off') : translate('Turn on')}
                  </Button>
                  <Button size="sm" variant="ghost" onClick={() => onEdit(rule)}>
                    {translate('Edit')}
                  </Button>
                  <IconButton
                    size="sm"
                    label={translate('Delete {name}', { name })}
                    icon={<Trash2 />}
                    onClick={() => {
                      // Clears the error of an earlier failed deletion, which would otherwise show
                      // in the dialog for this rule.
                      deleting.reset();
                      setLeaving(rule);
                    }}
                  />
                </div>
              )}
            </li>
          );
        })}
      </ol>
      <ConfirmDialog
        open={leaving !== null}
        title={translate('Delete the rule “{name}”?', { name: leaving?.name ?? '' })}
        text={
          <>
            <ErrorNotice error={deleting.error} />
            <p>{translate('Tickets it already sorted stay as they are.')}</p>
          </>
        }
        confirmLabel={translate('Delete rule')}
        danger
        busy={deleting.isPending}
        onConfirm={() => leaving && deleting.mutate(leaving.id)}
        onCancel={() => setLeaving(null)}
      />
    </>
  );
}

/**
 * Zero has its own wording and one its own singular: 0 gives “Has not sorted anything yet”, 1
 * “Sorted 1 ticket” and 5 “Sorted 5 tickets”.
 */
function matchedText(n: number): string {
  if (n === 0) return translate('Has not sorted anything yet');
  return n === 1 ? translate('Sorted {n} ticket', { n }) : translate('Sorted {n} tickets', { n });
}
