import { Check } from 'lucide-react';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { useJustSent } from '../data/just-sent.ts';
import style from './message-row.module.css';

/** Says for a moment that the reader's own message has arrived. */
export function SentMark({ id, isSmall = false }: { id: string; isSmall?: boolean }) {
  if (!useJustSent(id)) return null;
  return (
    <span className={style.state}>
      <Check />
      <span className={isSmall ? text.hidden : undefined}>{translate('Sent')}</span>
    </span>
  );
}
