/*
 * Asks what to do with the drawings before they are lost, in one dialog for a presenter who ends
 * the presentation and another for one that has ended already. Both save through copyMarks, which
 * has the session build the copy and then waits for saveCopy. Ending or leaving comes after that,
 * so a failed copy stops it; going on without a copy is a button of its own.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { ApiError } from '#web/foundation/api.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from './presenter-session.ts';

type EndQuestionProps = {
  session: PresenterSession;
  saveCopy: (copy: File) => Promise<void>;
  onCancel: () => void;
  onEnded: () => void;
};

/** Ends it for everybody. What was drawn is gone then, unless it is saved first: without its copy nothing ends. */
export function EndQuestion({ session, saveCopy, onCancel, onEnded }: EndQuestionProps) {
  const toast = useToast();
  // Matters when the copy was saved but session.end() failed: the dialog stays, asks only whether
  // to end, and the next try makes no second copy.
  const [isSaved, setSaved] = useState(false);
  const hasMarks = useStorePart(session.store, ({ state }) => Object.keys(state.marks).length > 0);
  const ending = useMutation({
    mutationFn: async (withCopy: boolean) => {
      if (withCopy) {
        await copyMarks(session, saveCopy);
        setSaved(true);
      }
      await session.end();
    },
    onSuccess: onEnded,
    onError: (error) => {
      // These two kinds of error are shown in their own words. A failed copy always arrives as a
      // UserError, so the general sentence is for other failures of session.end().
      const isWritten = error instanceof ApiError || error instanceof UserError;
      toast(isWritten ? error.message : translate('The presentation could not be ended.'), 'error');
    },
  });
  // Decides what the main button does: with marks and no copy yet it saves and then ends,
  // otherwise it ends at once and the second button is gone.
  const asksForCopy = hasMarks && !isSaved;
  return (
    <ConfirmDialog
      open
      danger
      title={translate('End this presentation for everyone?')}
      text={
        <>
          <p>{translate('Its code and its link stop working. The file stays where it is.')}</p>
          {asksForCopy && <p>{translate('Save a marked-up copy of the slides first?')}</p>}
        </>
      }
      confirmLabel={asksForCopy ? translate('Save copy and end') : translate('End')}
      busy={ending.isPending}
      onConfirm={() => ending.mutate(asksForCopy)}
      other={
        asksForCopy
          ? { label: translate('End without copy'), onConfirm: () => ending.mutate(false) }
          : undefined
      }
      onCancel={onCancel}
    />
  );
}

type EndedQuestionProps = {
  session: PresenterSession;
  saveCopy: (copy: File) => Promise<void>;
  onLeave: () => void;
};

/** Comes when it ended without its presenter. Whoever cancels stays with the slides and the marks. */
export function EndedQuestion({ session, saveCopy, onLeave }: EndedQuestionProps) {
  const why = useStorePart(session.store, ({ endedBecause }) => endedBecause);
  // True from the start, so the dialog opens as soon as there is a reason. Cancelling sets it to
  // false and nothing sets it back, so it stays closed while this component is mounted.
  const [isOpen, setOpen] = useState(true);
  // When copyMarks throws, onLeave is not reached, and the presenter can try again.
  const saving = useAction(async () => {
    await copyMarks(session, saveCopy);
    onLeave();
  });
  return (
    <ConfirmDialog
      open={why !== null && isOpen}
      title={why ?? ''}
      text={translate('What you drew on the slides is only here now. Save a marked-up copy to keep it.')}
      confirmLabel={translate('Save copy')}
      busy={saving.isPending}
      onConfirm={() => saving.mutate()}
      other={{ label: translate('Close without copy'), onConfirm: onLeave }}
      onCancel={() => setOpen(false)}
    />
  );
}

/** Makes a copy of the slides with what was drawn on them, and hands it over. Says why when that fails. */
export async function copyMarks(
  session: PresenterSession,
  saveCopy: (copy: File) => Promise<void>,
): Promise<void> {
  try {
    await saveCopy(await session.markedUpCopy());
  } catch (error) {
    // A UserError passes unchanged, with its own message. Anything else, from building the copy or
    // from saving it, becomes one general UserError.
    if (error instanceof UserError) throw error;
    throw new UserError(translate('The marked-up copy could not be saved.'));
  }
}
