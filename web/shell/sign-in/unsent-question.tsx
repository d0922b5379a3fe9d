/*
 * Registers a question that signing out has to wait for, and shows it as a dialog. The promise
 * given to the asker stays open while `asking` holds its `answer`; either button settles it and
 * closes the dialog. Where nothing is unsent, the answer is yes and no dialog appears.
 */
import { useEffect, useState } from 'react';
import { shorten } from '#shared/texts/shorten.ts';
import { askBeforeSignOut } from '#web/foundation/device/before-sign-out.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { unsentWords } from './unsent-words.ts';

const MOST_SHOWN = 3;
const LONGEST = 60;

type Asking = { words: readonly string[]; answer: (goes: boolean) => void };

/** Signing out forgets what somebody began and did not send: colleagues may share a device. */
export function UnsentQuestion() {
  // `setAsking` never changes, so the effect can register once and still open the dialog later.
  const [asking, setAsking] = useState<Asking | null>(null);
  useEffect(
    () =>
      askBeforeSignOut(async () => {
        const words = unsentWords();
        if (words.length === 0) return true;
        return new Promise<boolean>((answer) => {
          setAsking({ words, answer });
        });
      }),
    [],
  );
  // Closing without an answer would leave the sign-out waiting for good, so both buttons go
  // through here.
  const settle = (goes: boolean) => {
    asking?.answer(goes);
    setAsking(null);
  };
  const { words = [] } = asking ?? {};
  return (
    <ConfirmDialog
      open={asking !== null}
      title={translate('Sign out and lose what you began to write?')}
      text={
        <>
          <p>{translate('This is only on this device. You have not sent or saved it yet:')}</p>
          <p dir="auto">{withCommas(words.slice(0, MOST_SHOWN).map(excerpt))}</p>
        </>
      }
      confirmLabel={translate('Sign out')}
      danger
      onConfirm={() => settle(true)}
      onCancel={() => settle(false)}
    />
  );
}

/**
 * A text of exactly 60 characters is shown whole; from 61 on it is shortened and gets an ellipsis.
 */
const excerpt = (words: string): string =>
  words.length > LONGEST ? `“${shorten(words, LONGEST)}…”` : `“${words}”`;
