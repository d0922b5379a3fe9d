/*
 * Shows what is selected in the visit, with a button that starts the one fix fitting it, or a hint
 * when nothing is selected. The selection from the caller first passes through useSelectionNow, so
 * the words and the fix both follow the newest known Trash state of a ticket. Pressing the button
 * only asks for a preview through the fixes object; the toolbox around this tab holds the same
 * object and shows the dialog that confirms it.
 */
import { useId } from 'react';
import type { RepVisit } from '#shared/records/support-visits.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import type { VisitScope } from '../visit-scope.ts';
import { fixBlockedReason, fixFor, fixKindTables } from './fix-words.ts';
import { type Selection, useSelectionNow } from './selection.ts';
import type { VisitFixes } from './use-visit-fixes.ts';
import style from './window.module.css';

type FixTabProps = { scope: VisitScope; visit: RepVisit; selection: Selection | null; fixes: VisitFixes };

export function FixTab({ scope, visit, selection: chosen, fixes }: FixTabProps) {
  // Both children get this refreshed copy, not `chosen`. A ticket chosen in the inbox, whose
  // thread was read later with a deletedAt, shows In Trash and offers Restore.
  const selection = useSelectionNow(scope, chosen);
  return (
    <>
      {selection ? (
        <div className={style.target}>
          <FixTargetLine selection={selection} />
          <FixButton selection={selection} visit={visit} fixes={fixes} />
        </div>
      ) : (
        <p>{translate('Select a ticket, a mailbox or a device in the vavado to see what you can fix.')}</p>
      )}
      <ErrorNotice error={fixes.error} />
    </>
  );
}

function FixTargetLine({ selection }: { selection: Selection }) {
  const [head, line] = targetWords(selection);
  return (
    <p>
      <b>
        <bdi>{head}</bdi>
      </b>
      <small>
        <bdi>{line}</bdi>
      </small>
    </p>
  );
}

/**
 * Gives the bold head and the small line after it. A device is what remains after the two early
 * returns.
 */
function targetWords(selection: Selection): [head: string, line: string] {
  if (selection.kind === 'ticket') {
    return [translate('Ticket'), selection.trashed ? translate('In Trash') : translate('In the inbox')];
  }
  if (selection.kind === 'mailbox') {
    const { name } = selection;
    return [translate('Mailbox {name}', { name }), translate('Read it again to pick up new mail.')];
  }
  return [selection.label, translate("{name}'s device", { name: selection.personFirstName })];
}

function FixButton({
  selection,
  visit,
  fixes,
}: Pick<FixTabProps, 'visit' | 'fixes'> & { selection: Selection }) {
  const kind = fixFor(selection);
  const { button, danger } = fixKindTables[kind];
  // One reason drives three things: the disabled button, the text after it, and aria-describedby,
  // which is set only while the text with that id is rendered.
  const reason = fixBlockedReason(visit);
  const reasonId = useId();
  return (
    <>
      <Button
        variant={danger ? 'danger' : 'secondary'}
        busy={fixes.busy}
        disabled={reason !== null}
        aria-describedby={reason === null ? undefined : reasonId}
        onClick={() => fixes.start(kind, selection.id)}
      >
        {translate(button)}
      </Button>
      {reason !== null && <small id={reasonId}>{reason}</small>}
    </>
  );
}
