/*
 * Lists the ticket categories with their open counts, and lets those who manage them remove and
 * add some. Removing takes two steps: the button stores the category in state, which opens the
 * dialog, and confirming sends its id. Adding lives in a form of its own, whose draft is kept
 * through useUnsentForm under a fixed key. Neither path changes the shown list here; it comes from
 * useCategories alone.
 */
import { useMutation } from '@tanstack/react-query';
import { X } from 'lucide-react';
import { useState } from 'react';
import type { Category } from '#shared/records/tickets.ts';
import {
  CATEGORY_COLOUR_LABELS,
  CATEGORY_COLOURS,
  CATEGORY_NAME_MAX,
  type CategoryColour,
} from '#shared/vocabulary/categories.ts';
import { CategoryBadge } from '#web/foundation/badges.tsx';
import panel from '#web/foundation/look/panel.module.css';
import { useCategories } from '#web/foundation/queries.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './categories-card.module.css';
import { addCategory, deleteCategory } from './queries.ts';
import type { CardProps } from './sharing-card.tsx';

/**
 * Without manages the list is read-only: no remove buttons and no form. A load error can stand
 * above a list that is already there, while the skeleton shows only when there is neither list nor
 * error.
 */
export function CategoriesCard({ manages }: CardProps) {
  const { data: categories, error } = useCategories();
  // The category waiting for a yes; null means the dialog is closed. It holds the whole category
  // because the title needs the name and the request needs the id.
  const [leaving, setLeaving] = useState<Category | null>(null);
  // Only success closes the dialog. After a failure the category stays in place, so the error
  // shows inside the dialog and confirming again retries the same one.
  const removing = useMutation({ mutationFn: deleteCategory, onSuccess: () => setLeaving(null) });
  return (
    <section tabIndex={-1} className={panel.panel} aria-labelledby="categories">
      <header className={panel.head}>
        <h2 id="categories">{translate('Categories')}</h2>
      </header>
      <div className={style.body}>
        <ErrorNotice error={error} />
        {!categories && !error && <SkeletonRows rows={3} />}
        {categories?.length === 0 && <p className={style.none}>{translate('None yet.')}</p>}
        {categories && categories.length > 0 && (
          <ul className={style.list}>
            {categories.map((category) => (
              <li key={category.id}>
                <CategoryBadge {...category} />
                <small>{translate('{n} open', { n: category.openCount })}</small>
                {manages && (
                  <IconButton
                    size="sm"
                    label={translate('Remove {name}', { name: category.name })}
                    icon={<X />}
                    onClick={() => {
                      // The mutation outlives the dialog, so a failure on one category would
                      // otherwise still show its error when the dialog opens for the next.
                      removing.reset();
                      setLeaving(category);
                    }}
                  />
                )}
              </li>
            ))}
          </ul>
        )}
        {manages && <NewCategoryForm />}
      </div>
      <ConfirmDialog
        open={leaving !== null}
        title={translate('Remove the category “{name}”?', { name: leaving?.name ?? '' })}
        text={
          <>
            <ErrorNotice error={removing.error} />
            <p>
              {translate(
                'It is taken off all its tickets, for good. The tickets stay, and rules that file under it do the rest of what they do.',
              )}
            </p>
          </>
        }
        confirmLabel={translate('Remove category')}
        danger
        busy={removing.isPending}
        onConfirm={() => leaving && removing.mutate(leaving.id)}
        onCancel={() => setLeaving(null)}
      />
    </section>
  );
}

/**
 * What the form starts from. The colour needs a real value from the start, as the select has no
 * empty option.
 */
const UNNAMED: { name: string; color: CategoryColour } = { name: '', color: 'plum' };

function NewCategoryForm() {
  const toast = useToast();
  // The draft holds the name as typed, spaces included; trimming happens only on the way out.
  const { form, change, sendOnce, store } = useUnsentForm('new-category', UNNAMED);
  const { name, color } = form;
  const adding = useMutation({
    // Goes through the form's own sendOnce with the submitted copy, not with the current draft,
    // which may have moved on.
    mutationFn: (category: typeof form) => sendOnce(category, addCategory),
    // Second argument: the category as sent, already trimmed. If " Payroll " was typed, "Payroll"
    // was sent, the trimmed draft equals it and the name is emptied. If it reads "Payroll 2" by
    // now, it stays. The colour is kept either way, ready for the next category.
    onSuccess: (_, added) => {
      // What was typed since stays.
      store.set((typed) => (typed.name.trim() === added.name ? { ...typed, name: '' } : typed));
      toast(translate('Category added'));
    },
  });
  const isNamed = name.trim() !== '';
  return (
    <form
      className={style.form}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        // The fields stay open to typing during the request, so pending is checked here to keep a
        // second submit from sending again.
        if (isNamed && !adding.isPending) adding.mutate({ name: name.trim(), color });
      }}
    >
      <ErrorNotice error={adding.error} />
      <div className={style.fields}>
        <TextField
          dir="auto"
          label={translate('New category')}
          placeholder={translate('e.g. Payroll')}
          maxLength={CATEGORY_NAME_MAX}
          value={name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <Select
          label={translate('Colour')}
          value={color}
          onChange={({ target }) => change({ color: target.value as CategoryColour })}
        >
          {CATEGORY_COLOURS.map((value) => (
            <option key={value} value={value}>
              {translate(CATEGORY_COLOUR_LABELS[value])}
            </option>
          ))}
        </Select>
        <Button type="submit" variant="secondary" busy={adding.isPending} disabled={!isNamed}>
          {translate('Add')}
        </Button>
      </div>
    </form>
  );
}
