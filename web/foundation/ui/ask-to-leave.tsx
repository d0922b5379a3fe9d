import { type ReactNode, useState } from 'react';
import { useAskBeforeLeaving } from '../device/ask-before-leaving.ts';
import { translate } from '../words.ts';
import { ConfirmDialog } from './dialogs.tsx';

type Leaving = {
  /** Something was typed or chosen, and not saved. */
  isChanged: boolean;
  /** What would be lost, in a sentence. */
  text: string;
  onLeave: () => void;
  /** The device keeps it, so it is there again when only the page has gone. */
  isKept?: boolean;
};

/**
 * For sheets in which people write: a click beside one, Escape, its buttons and the end of the page ask before anything is
 * lost. `close` is for every way out within the page, `question` stands inside of the sheet.
 */
export function useAskToLeave({ isChanged, text, onLeave, isKept = false }: Leaving): {
  close: () => void;
  question: ReactNode;
} {
  const [isAsking, setAsking] = useState(false);
  useAskBeforeLeaving(isChanged && !isKept);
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
