import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './live-chat.module.css';

type NewerSavedChoicesProps = {
  /** What the person typed is gone then. */
  onTake: () => void;
  onReplace: () => void;
};

/** The ways on after `isNewerSaved`. Until one is chosen, what was typed stays. */
export const NewerSavedChoices = ({ onTake, onReplace }: NewerSavedChoicesProps) => (
  <div className={style.buttons}>
    <Button variant="secondary" onClick={onTake}>
      {translate('Drop mine and take the newer ones')}
    </Button>
    <Button variant="secondary" onClick={onReplace}>
      {translate('Save mine over them')}
    </Button>
  </div>
);
