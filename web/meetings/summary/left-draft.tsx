/*
 * Shows the words that were left over as one read-only text, put together by `plainText`, so that
 * they can be copied before they go. The field takes the focus when it appears, and focusing
 * selects everything in it, so one copy command is enough. Nothing is stored here: the parent owns
 * the draft and drops it in `onDiscard`.
 */
import type { SummaryBody } from '#shared/records/meetings.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './summary.module.css';
import { plainText } from './summary-texts.ts';

type LeftDraftProps = { draft: SummaryBody; onDiscard: () => void };

/** The summary was approved on another device while somebody was writing here: their words are not in it, and not lost either. */
export const LeftDraft = ({ draft, onDiscard }: LeftDraftProps) => (
  <section className={style.form}>
    <Notice kind="warn">
      {translate(
        'This summary was approved elsewhere while you were writing. What you had not saved is not in it.',
      )}
    </Notice>
    <TextArea
      autoFocus
      readOnly
      dir="auto"
      rows={6}
      label={translate('What you had written')}
      value={plainText(draft)}
      onFocus={({ target }) => target.select()}
    />
    <footer className={style.buttons}>
      <Button size="sm" variant="secondary" onClick={onDiscard}>
        {translate('Discard')}
      </Button>
    </footer>
  </section>
);
