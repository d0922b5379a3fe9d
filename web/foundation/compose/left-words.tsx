import { Button } from '../ui/button.tsx';
import { TextArea } from '../ui/fields.tsx';
import { translate } from '../words.ts';
import style from './left-words.module.css';

type LeftWordsProps = {
  text: string;
  /** Missing where they go with the screen. */
  onDiscard?: () => void;
};

/** What somebody was writing where nothing can be written any more. It is still theirs to copy. */
export const LeftWords = ({ text, onDiscard }: LeftWordsProps) =>
  text.trim() !== '' && (
    <div className={style.left}>
      <TextArea readOnly dir="auto" rows={4} label={translate('What you had written')} value={text} />
      {onDiscard && (
        <Button variant="ghost" size="sm" onClick={onDiscard}>
          {translate('Discard')}
        </Button>
      )}
    </div>
  );
