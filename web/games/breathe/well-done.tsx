/*
 * Closes a breathing exercise with some advice, a quote if there is one, and two buttons that
 * leave what comes next to the caller. It holds no state.
 */
import { useEffect, useRef } from 'react';
import type { Word } from '#shared/words.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './breathe.module.css';

type WellDoneProps = { quote: Word | undefined; onAgain: () => void; onDone: () => void };

export function WellDone({ quote, onAgain, onDone }: WellDoneProps) {
  const heading = useRef<HTMLHeadingElement>(null);
  // Once, when the card appears: keyboard and screen reader then start at the heading. Its
  // `tabIndex` of -1 lets code focus it but keeps it out of the tab order.
  useEffect(() => heading.current?.focus(), []);
  return (
    <div className={style.card}>
      <h1 ref={heading} tabIndex={-1}>
        {translate('Well done.')}
      </h1>
      <p>
        {translate(
          'Before you go back: look at something far away for twenty seconds, roll your shoulders, and sit for a moment before you stand.',
        )}
      </p>
      {quote && <blockquote>{translate(quote)}</blockquote>}
      <div className={style.actions}>
        <Button onClick={onDone}>{translate('Done|button')}</Button>
        <Button variant="secondary" onClick={onAgain}>
          {translate('Breathe again')}
        </Button>
      </div>
    </div>
  );
}
