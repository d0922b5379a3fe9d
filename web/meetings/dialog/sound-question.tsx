/*
 * Puts a question in the way of signing out. With no sound waiting, the answer is yes at once;
 * otherwise signing out waits on a promise that the dialog's buttons settle. `onThere` is called
 * after the question is registered, as effects run in order.
 */
import { useEffect, useState } from 'react';
import { askBeforeSignOut } from '#web/foundation/device/before-sign-out.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';
import { hasWaitingSound } from '../recorder/waiting-sound.ts';

/** Signing out forgets the sound that the server does not have yet. */
export function SoundQuestion({ onThere }: { onThere: () => void }) {
  // The resolver sits in an object because React would call a bare function given to `setAnswer`.
  const [answer, setAnswer] = useState<{ with: (goes: boolean) => void } | null>(null);
  useEffect(
    () =>
      askBeforeSignOut(async () => {
        if (!(await hasWaitingSound())) return true;
        return new Promise<boolean>((resolve) => {
          setAnswer({ with: resolve });
        });
      }),
    [],
  );
  // After the effect above.
  useEffect(onThere, [onThere]);
  // Cancelling must answer too, or signing out would wait forever.
  const settle = (goes: boolean) => {
    answer?.with(goes);
    setAnswer(null);
  };
  return (
    <ConfirmDialog
      open={answer !== null}
      title={translate('Sign out and lose part of a recording?')}
      text={translate(
        'Some sound of a meeting has not been sent yet. It is sent by itself while you are online and signed in.',
      )}
      confirmLabel={translate('Sign out')}
      danger
      onConfirm={() => settle(true)}
      onCancel={() => settle(false)}
    />
  );
}
