import { type ReactNode, useState } from 'react';
import { translate } from '../words.ts';
import { ConfirmDialog } from './dialogs.tsx';

type Leaving = {
  /** Something was typed or chosen, and not saved. */
  isChanged: boolean;
  /** What would be lost, in a sentence. */
  text: string;
  onLeave: () => void;
};

/**
 * For sheets in which people write: a click beside one, Escape and its buttons ask before anything is lost. `close` is for
 * every way out, `question` stands inside of the sheet.
 */
export function useAskToLeave({ isChanged, text, onLeave }: Leaving): {
  close: () => void;
  question: ReactNode;
} {
  const [isAsking, setAsking] = useState(false);
  return {
    close: () => (isChanged ? setAsking(true) : onLeave()),
    question: (
      <ConfirmDialog
        open={isAsking}
        title={translate('Discard your changes?')}
        text={text}
        confirmLabel={translate('Discard')}
        danger
        onConfirm={onLeave}
        onCancel={() => setAsking(false)}
      />
    ),
  };
}
