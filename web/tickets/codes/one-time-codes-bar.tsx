/*
 * Shows the sign-in codes that are still valid, each with a button to copy it and one to clear it.
 * The codes come from the shared query, while a local clock drops those that run out between two
 * fetches. Clearing a code and changing the delete setting both go through the server, whose
 * answer is passed on to the same query. The hooks stand before the early return, so their order
 * holds when the last code goes.
 */
import { useMutation } from '@tanstack/react-query';
import { Copy, KeyRound, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { OneTimeCode } from '#shared/records/codes.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useRest } from '#web/foundation/ui/use-rest.ts';
import { translate, withDots } from '#web/foundation/words.ts';
import style from './one-time-codes-bar.module.css';
import { clearCode, setEraseOnClear, useOneTimeCodes } from './queries.ts';
import { timeLeft } from './time-left.ts';

const SHOWN_AT_FIRST = 2;
/**
 * The wording changes by whole minutes at the finest, so looking four times a minute keeps it
 * about 15 seconds behind at most.
 */
const TICK_MS = 15_000;

/** Codes for signing in somewhere, which came by e-mail: one press copies them. */
export function OneTimeCodesBar() {
  const { data } = useOneTimeCodes();
  const now = useClock();
  const [showsAll, setShowsAll] = useState(false);
  const works = useCan()('ticket.work');
  // While this runs, the box shows the value asked for (`variables`); afterwards it shows the one
  // in the query's data.
  const erasing = useMutation({ mutationFn: setEraseOnClear });
  const { rests, control } = useRest<HTMLInputElement>({ disabled: erasing.isPending });
  // Codes past their end are dropped before the slice and the count, so they take none of the
  // first places.
  const valid = (data?.codes ?? []).flatMap((code) => {
    const left = timeLeft(code.expiresAt, now);
    return left === null ? [] : [{ code, left }];
  });
  if (valid.length === 0) return null;
  // With 5 valid codes this is 3; with 2 or fewer it is 0 or less, and the button is left out.
  const more = valid.length - SHOWN_AT_FIRST;
  return (
    <section tabIndex={-1} className={style.bar} aria-label={translate('One-time codes from email')}>
      <ul>
        {valid.slice(0, showsAll ? undefined : SHOWN_AT_FIRST).map(({ code, left }) => (
          <li key={code.id}>
            <Code code={code} left={left} />
          </li>
        ))}
      </ul>
      <footer>
        {more > 0 && (
          <button
            type="button"
            className={classes(text.link, text.small)}
            aria-expanded={showsAll}
            onClick={() => setShowsAll(!showsAll)}
          >
            {showsAll ? translate('Show fewer') : translate('Show {n} more', { n: more })}
          </button>
        )}
        {/* The e-mail goes for the whole team. */}
        {works && (
          <label>
            <input
              type="checkbox"
              checked={erasing.isPending ? erasing.variables : (data?.eraseOnClear ?? false)}
              {...control}
              onChange={({ target }) => !rests && erasing.mutate(target.checked)}
            />
            {translate('Delete the email for good when I clear a code')}
          </label>
        )}
      </footer>
    </section>
  );
}

function useClock(): number {
  // `Date.now` goes in as a function, so React calls it to start the state and not on later
  // renders.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    // Without this the timer would go on after the bar is gone.
    return () => clearInterval(timer);
  }, []);
  return now;
}

function Code({ code: { id, company, code, sender, replaced }, left }: { code: OneTimeCode; left: string }) {
  const toast = useToast();
  const clearing = useMutation({
    mutationFn: () => clearCode(id),
    onError: () => toast(translate('The code could not be cleared. Try again.'), 'error'),
  });
  async function copy() {
    try {
      // Fails too where the browser offers no clipboard, such as on a page without HTTPS; the
      // catch then asks for copying by hand.
      await navigator.clipboard.writeText(code);
      toast(translate('{company} code copied', { company }));
    } catch {
      toast(translate('Select the code and copy it by hand.'), 'error');
    }
  }
  // A code that has not been replaced gives `false` here, which the filter takes out before the
  // facts are joined.
  const facts = [
    replaced && translate('Older code, a newer one came'),
    left,
    translate('from {sender}', { sender }),
  ].filter(Boolean);
  return (
    <>
      <KeyRound />
      <div className={style.about}>
        <b dir="auto">{company}</b>
        <small title={withDots(facts)}>{withDots(facts)}</small>
      </div>
      <button
        type="button"
        className={style.code}
        aria-label={translate('Copy the {company} code {code}', { company, code: code.split('').join(' ') })}
        onClick={() => void copy()}
      >
        <span dir="ltr">{code}</span>
        <Copy />
      </button>
      <IconButton
        size="sm"
        label={translate('Clear the {company} code', { company })}
        icon={<X />}
        disabled={clearing.isPending}
        onClick={() => clearing.mutate()}
      />
    </>
  );
}
