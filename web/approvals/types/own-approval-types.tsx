/*
 * Lists the organization's own approval types and lets somebody add, edit or archive them. One
 * piece of state says whether the editor is open and for which type; the editor is rendered only
 * while that state is set, so it starts afresh at each opening. Each row brings its own archive
 * button and confirmation dialog. The list comes in through the props and is never changed here,
 * so a saved or archived type shows once the parent passes a new list.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import type { ApprovalType } from '#shared/records/approvals.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, withDots } from '#web/foundation/words.ts';
import { archiveType } from '../queries.ts';
import { ApprovalTypeEditor } from './approval-type-editor.tsx';
import style from './types.module.css';

export function OwnApprovalTypes({ types }: { types: readonly ApprovalType[] }) {
  // Null means that the editor is closed, an empty object that a new type is added, and an object
  // with `existing` that this type is edited. The object is spread into the editor's props, so its
  // key has to be named as the prop is.
  const [edited, setEdited] = useState<{ existing?: ApprovalType } | null>(null);
  return (
    <section className={panel.panel} tabIndex={-1} aria-label={translate('Your own types')}>
      <header className={panel.head}>
        <h2 className={style.heading}>{translate('Your own types')}</h2>
        <Button variant="ghost" size="sm" icon={<Plus />} onClick={() => setEdited({})}>
          {translate('Add a type')}
        </Button>
      </header>
      {types.length === 0 ? (
        <EmptyState
          title={translate('No types of your own yet')}
          text={translate(
            'Add a type for a request the built-in ones do not cover, such as a uniform order or a room booking.',
          )}
        />
      ) : (
        <ul aria-label={translate('Your own approval types')} className={panel.rows}>
          {types.map((type) => (
            <li key={type.id} className={panel.row}>
              <div className={panel.text}>
                <b dir="auto">{type.name}</b>
                <small>{summaryOf(type)}</small>
              </div>
              <Button
                variant="ghost"
                size="sm"
                aria-label={translate('Edit {name}', { name: type.name })}
                onClick={() => setEdited({ existing: type })}
              >
                {translate('Edit')}
              </Button>
              <ArchiveType type={type} />
            </li>
          ))}
        </ul>
      )}
      {edited && <ApprovalTypeEditor {...edited} onClose={() => setEdited(null)} />}
    </section>
  );
}

/**
 * Sums up a type in one line from its number of fields, its number of default approvers and its
 * rule. At most one of the three approver entries is a text and the others are false, which
 * withDots has to cope with. One field, no approvers and the rule 'any' give '1 field', 'no
 * default approvers', false, false and 'any one approves'.
 */
function summaryOf({ fields, approvers, rule }: ApprovalType): string {
  const [f, a] = [fields.length, approvers.length];
  return withDots([
    f === 1 ? translate('1 field') : translate('{n} fields', { n: f }),
    a === 0 && translate('no default approvers'),
    a === 1 && translate('1 default approver'),
    a > 1 && translate('{n} default approvers', { n: a }),
    rule === 'all' ? translate('all must approve') : translate('any one approves'),
  ]);
}

/**
 * Archiving takes two steps: the button in the row opens the dialog, and its confirm button starts
 * the action. Confirming does not close the dialog by itself; the second callback given to
 * useAction does, and until then the dialog can show that the action is pending. The state belongs
 * to one row, so a question about one type leaves the dialogs of the others closed.
 */
function ArchiveType({ type: { id = '', name } }: { type: ApprovalType }) {
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  const archiving = useAction(
    () => archiveType(id),
    () => {
      setAsking(false);
      toast(translate('Type archived. Requests already made stay in the record.'));
    },
  );
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        aria-label={translate('Archive {name}', { name })}
        onClick={() => setAsking(true)}
      >
        {translate('Archive')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        title={translate('Archive {name}?', { name: name || translate('this type') })}
        text={translate(
          'Nobody can ask for this type any more. Requests already made with it stay in chat and on the Approvals page.',
        )}
        confirmLabel={translate('Archive')}
        danger
        busy={archiving.isPending}
        onConfirm={() => archiving.mutate()}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
