/*
 * Lets the person pick an hourly rate from ready choices or type one of their own. Both ways end
 * in the same save, which takes minor units; the typed figure is in whole units and is converted
 * first. The pressed choice follows the `current` prop and not the last click, so it changes only
 * when the parent passes the new rate.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { hourlyRateChoices, ownRateMax } from '#shared/vocabulary/sibbo-week.ts';
import { formatNumber, minorDigits, moneyText } from '#web/foundation/format.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { setHourlyRate } from '../queries.ts';
import style from './task-screens.module.css';

type TimeWorthChooserProps = {
  /** In minor units. */
  current: number | null;
  currency: string;
};

/** What an hour of the person's is worth to them. */
export function TimeWorthChooser({ current, currency }: TimeWorthChooserProps) {
  const titleId = useId();
  // Null means the form is closed, and any string, also an empty one, means it is open. It stays
  // text so that half-typed input is not changed under the person's hands.
  const [own, setOwn] = useState<string | null>(null);
  const [isWrong, setWrong] = useState(false);
  // Only success closes the form. After a failure the typed figure stays, ready for another try.
  const saving = useMutation({ mutationFn: setHourlyRate, onSuccess: () => setOwn(null) });
  const save = (rate: number) => saving.mutate(rate);
  const max = formatNumber(ownRateMax);
  return (
    <section tabIndex={-1} aria-labelledby={titleId} className={style.part}>
      <header>
        <h4 id={titleId}>{translate("What's your time worth?")}</h4>
        <Badge>{translate('asked once')}</Badge>
      </header>
      <div role="group" aria-labelledby={titleId} className={style.chips}>
        {hourlyRateChoices.map((rate) => (
          <Button
            key={rate}
            size="sm"
            variant="secondary"
            aria-pressed={rate === current}
            disabled={saving.isPending}
            onClick={() => save(rate)}
          >
            {moneyText(rate, currency)}
          </Button>
        ))}
        <Button
          size="sm"
          variant="secondary"
          aria-pressed={own !== null}
          onClick={() => {
            // Opens with an empty field, or closes and drops what was typed. The old error goes
            // too, so the form does not open with a complaint.
            setOwn(own === null ? '' : null);
            setWrong(false);
          }}
        >
          {translate('Other')}
        </Button>
      </div>
      {own !== null && (
        <form
          noValidate
          className={style.own}
          onSubmit={(event) => {
            // Keeps the browser from loading the page anew. The form is noValidate, so the checks
            // below decide what gets saved.
            event.preventDefault();
            // Blank text becomes NaN, where Number alone would make it 0. NaN and 12.5 both fail
            // the check for whole numbers.
            const figure = own.trim() === '' ? Number.NaN : Number(own);
            const isRight = Number.isInteger(figure) && figure >= 1 && figure <= ownRateMax;
            setWrong(!isRight);
            // With two minor digits 45 is saved as 4500, and with none it stays 45.
            if (isRight) save(figure * 10 ** minorDigits(currency));
          }}
        >
          <TextField
            autoFocus
            type="number"
            inputMode="numeric"
            min={1}
            max={ownRateMax}
            step={1}
            label={translate('Your own figure')}
            hint={translate('Whole {currency} units, from 1 to {max}.', { currency, max })}
            error={isWrong && translate('Enter a whole number from 1 to {max}.', { max })}
            value={own}
            onChange={({ target }) => setOwn(target.value)}
          />
          <Button type="submit" size="sm" busy={saving.isPending}>
            {translate('Save')}
          </Button>
        </form>
      )}
      <ErrorNotice error={saving.error} />
    </section>
  );
}
