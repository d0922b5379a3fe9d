/*
 * Saves edited card words and draws the Save and Cancel buttons for them. The unsaved text sits in
 * the `unsavedWords` store under the action's id, and both buttons end by clearing it: Cancel at
 * once, Save after the server has answered. A failed save leaves the text where it is, so it can
 * be tried again.
 */
import type { SibboAction } from '#shared/records/sibbo.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { editAction } from '../queries.ts';
import style from './actions.module.css';
import { unsavedWords } from './left-words.tsx';
import { type OnChanged, useCardRequest } from './use-actions.tsx';

/** Saves what somebody has written on a card that waits to be pressed. `editOf`: what that is to the server. */
export function useSaveWords(
  action: SibboAction,
  onChanged: OnChanged,
  editOf: (words: string) => Parameters<typeof editAction>[1],
) {
  const { id } = action;
  return useCardRequest(
    [action],
    onChanged,
    async (written: string) => {
      // The server gets the trimmed text, while the store is compared with `written` untrimmed,
      // because that is what it held when Save was pressed.
      const answer = await editAction(id, editOf(written.trim()));
      // Whoever has written on since then is not done.
      unsavedWords(id).set((now) => (now.text === written ? { text: null } : now));
      return answer;
    },
    onChanged,
  );
}

type SaveWordsButtonsProps = { actionId: string; words: string; saving: ReturnType<typeof useSaveWords> };

export const SaveWordsButtons = ({ actionId, words, saving }: SaveWordsButtonsProps) => (
  <div className={style.buttons}>
    <Button
      size="sm"
      busy={saving.isPending}
      disabled={words.trim() === ''}
      onClick={() => saving.mutate(words)}
    >
      {translate('Save')}
    </Button>
    <Button
      size="sm"
      variant="ghost"
      disabled={saving.isPending}
      onClick={() => unsavedWords(actionId).set({ text: null })}
    >
      {translate('Cancel')}
    </Button>
  </div>
);
