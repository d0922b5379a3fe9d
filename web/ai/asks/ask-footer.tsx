/*
 * Builds the footer of the dialog from the session's state: a button that names the change it will
 * make, and Cancel. A sorted inbox applies its ticked groups, anything else applies the chosen
 * option to its ticked tickets. It is a plain function that uses no hooks and returns null when
 * there is nothing to press.
 */
import type { ReactNode } from 'react';
import { ASK_LIMITS } from '#shared/vocabulary/qimo-asks.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { type AskSession, type AskState, groupsToApply, tickedTickets } from './ask-session.ts';
import { describeAskOptions, describeOfferedSteps } from './phrases.ts';

type AskFooterProps = { session: AskSession; state: AskState; onCancel: () => void };

/** The one button that changes tickets. It says what it does. Nothing while there is nothing to change. */
export function askFooter({ session, state, onCancel }: AskFooterProps): ReactNode {
  const { answer, chosen, result, isBusy } = state;
  // The result has buttons of its own, for Undo and for closing.
  if (result) return null;
  const cancel = (
    <Button variant="secondary" onClick={onCancel}>
      {translate('Cancel')}
    </Button>
  );
  if (answer?.kind === 'sort' && !chosen && answer.options.length > 0) {
    const groups = groupsToApply(state);
    // One ticked group that deletes is enough for the danger look; it goes when that group is
    // unticked.
    const deletes = groups.some(({ option }) => option.steps.some(({ action }) => action === 'delete'));
    return (
      <>
        <Button
          variant={deletes ? 'danger-solid' : 'primary'}
          busy={isBusy}
          disabled={groups.length === 0}
          onClick={() => void session.applySortGroups()}
        >
          {groups.length === 0
            ? translate('Tick a group to sort')
            : describeAskOptions(
                groups.map(({ option, tickets }) => ({ steps: option.steps, count: tickets.length })),
              )}
        </Button>
        {cancel}
      </>
    );
  }
  const steps = chosen?.option.steps ?? [];
  // No button while the tickets are being looked for, after that failed, when none were found, or
  // for an option that only finds tickets.
  if (steps.length === 0 || !chosen?.list?.tickets.length) return null;
  const count = tickedTickets(state).length;
  const writes = steps.some(({ action }) => action === 'reply');
  // The limit counts only when a step writes replies. If it were 10, then 13 ticked tickets would
  // give 3 to untick, and the button stays disabled until they are.
  const tooMany = writes ? Math.max(0, count - ASK_LIMITS.drafts) : 0;
  return (
    <>
      <Button
        variant={steps.some(({ action }) => action === 'delete') ? 'danger-solid' : 'primary'}
        busy={isBusy}
        disabled={count === 0 || tooMany > 0}
        onClick={() => void session.applyChosenOption()}
      >
        {tooMany > 0
          ? translate('Untick {n}: at most {max} drafts at a time', { n: tooMany, max: ASK_LIMITS.drafts })
          : describeOfferedSteps(steps, count)}
      </Button>
      {cancel}
    </>
  );
}
