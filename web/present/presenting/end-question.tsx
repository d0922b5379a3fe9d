import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { ApiError } from '#web/foundation/api.ts';
import controls from '#web/foundation/look/controls.module.css';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from './presenter-session.ts';

type EndQuestionProps = {
  session: PresenterSession;
  saveCopy: (copy: File) => Promise<void>;
  onCancel: () => void;
  onEnded: () => void;
};

/** Ends it for everybody. What was drawn is gone then, unless it is saved first. */
export function EndQuestion({ session, saveCopy, onCancel, onEnded }: EndQuestionProps) {
  const toast = useToast();
  const [isSaved, setSaved] = useState(true);
  const hasMarks = Object.values(session.store.get().state.marks).some((marks) => marks.length > 0);
  const ending = useMutation({
    mutationFn: async () => {
      if (hasMarks && isSaved) {
        try {
          await saveCopy(await session.markedUpCopy());
        } catch (error) {
          const isWritten = error instanceof UserError;
          toast(isWritten ? error.message : translate('The marked-up copy could not be saved.'), 'error');
        }
      }
      await session.end();
    },
    onSuccess: onEnded,
    onError: (error) => {
      const isWritten = error instanceof ApiError;
      toast(isWritten ? error.message : translate('The presentation could not be ended.'), 'error');
      onCancel();
    },
  });
  return (
    <ConfirmDialog
      open
      danger
      title={translate('End this presentation for everyone?')}
      text={
        <>
          <p>{translate('Its code and its link stop working. The file stays where it is.')}</p>
          {hasMarks && (
            <label className={controls.choice}>
              <input type="checkbox" checked={isSaved} onChange={({ target }) => setSaved(target.checked)} />
              {translate('Save a marked-up copy of the slides first?')}
            </label>
          )}
        </>
      }
      confirmLabel={translate('End')}
      busy={ending.isPending}
      onConfirm={() => ending.mutate()}
      onCancel={onCancel}
    />
  );
}
