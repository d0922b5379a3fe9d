/*
 * Renders one line of help on keys and formatting, under an id by which other elements can refer
 * to it.
 */
import { useEnterSends } from '#web/foundation/compose/send-key.ts';
import { translate } from '#web/foundation/words.ts';
import style from './chat-composer.module.css';

/** What the text box does besides taking words. It shows while somebody writes. */
export function WritingHint({ id }: { id: string }) {
  const isShiftSending = useEnterSends() === 'shift-enter';
  // Leads into different words by setting: “Shift Return to send · Return for a new line” when
  // Shift sends, otherwise “Shift Return for a new line”.
  const shiftReturn = (
    <>
      <kbd>{translate('Shift')}</kbd> <kbd>{translate('Return')}</kbd>{' '}
    </>
  );
  return (
    <p id={id} className={style.hint}>
      {shiftReturn}
      {isShiftSending && (
        <>
          {translate('to send')} · <kbd>{translate('Return')}</kbd>{' '}
        </>
      )}
      {translate(
        'for a new line · type @ to mention someone · / for commands · *bold* _italic_ ~strike~ · drop or paste files to attach',
      )}
    </p>
  );
}
