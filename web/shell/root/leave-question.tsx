/*
 * Shows the question that may-leave.ts puts into the leaveQuestion store, and resolves the promise
 * waiting there with the person's answer. While it is mounted, it also has sign-out wait for both
 * checks.
 */
import { useEffect } from 'react';
import { askBeforeSignOut } from '#web/foundation/device/before-sign-out.ts';
import { useStore } from '#web/foundation/store.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';
import { leaveQuestion, mayEndOthers, mayLeave } from './may-leave.ts';

/** Asked before the person signs out or goes to another organization. */
export function LeaveQuestion() {
  const asked = useStore(leaveQuestion);
  // The second check starts only after a yes to the first, so the person is asked about one thing
  // at a time. A no to either keeps them signed in.
  useEffect(() => askBeforeSignOut(async () => (await mayLeave()) && (await mayEndOthers())), []);
  const settle = (goes: boolean) => {
    leaveQuestion.set(null);
    // asked comes from this render, so its answer can still be called after the store was emptied.
    asked?.answer(goes);
  };
  return (
    <ConfirmDialog
      open={asked !== null}
      title={translate('Leave and lose what is not finished?')}
      text={
        asked?.isElsewhere
          ? translate(
              'Something in another window is not saved or sent yet, such as a file that is still uploading.',
            )
          : translate('Something here is not saved or sent yet, such as a file that is still uploading.')
      }
      confirmLabel={translate('Leave')}
      danger
      onConfirm={() => settle(true)}
      onCancel={() => settle(false)}
    />
  );
}
