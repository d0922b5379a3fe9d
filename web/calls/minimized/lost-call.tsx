/*
 * Offers the way back into a call whose connection broke, for as long as the call store remembers
 * one. Joining again and closing the bar both go through the calls store. The bar itself keeps no
 * state.
 */
import { PhoneMissed, X } from 'lucide-react';
import { useLayoutEffect } from 'react';
import { useCallStore } from '#web/foundation/call-state.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { markPage } from '#web/foundation/look/mark-page.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import style from './call-bars.module.css';

/** The way back into a call that goes on without the person, whose line broke. */
export function LostCallBar() {
  const { lost } = useCallStore();
  // This stands above the early return because React needs the same hooks in the same order at
  // each render, with or without a lost call.
  useLayoutEffect(() => markPage('under-held-call'), []);
  if (!lost) return null;
  const words = translate('Your connection to “{title}” broke off', { title: lost.title });
  return (
    <section role="status" className={classes(style.bar, style.held)}>
      <PhoneMissed />
      <p className={text.clip} title={words}>
        {words}
      </p>
      <Button size="sm" variant="secondary" onClick={() => void calls.rejoinLost()}>
        {translate('Join call')}
      </Button>
      <IconButton size="sm" label={translate('Close')} icon={<X />} onClick={calls.forgetLost} />
    </section>
  );
}
