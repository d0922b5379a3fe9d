/*
 * Shows the month's token use and lets an Owner set the monthly limit. The card reads the limit
 * through a query and hands it to the form, which keeps unsaved text apart from the stored amount.
 * On submit the text becomes a token count, or null when blank, and goes to `changeLimit`, which
 * passes the server's answer to `showAnswer` for the query the card reads.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { QimoLimit } from '#shared/records/qimo.ts';
import { formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { changeLimit, useQimoLimit } from './queries.ts';
import style from './settings.module.css';

/**
 * The form speaks in millions and the server in tokens, so a value is divided on its way in and
 * multiplied on its way out.
 */
const MILLION = 1_000_000;

/** How much may be asked of the AI providers in a month. An Owner can raise it. */
export function QimoLimitCard() {
  const { data: limit } = useQimoLimit();
  const isOwner = useMe().me.membership?.role === 'owner';
  // Until there is a limit to show the card stays absent, so everything below can read its fields
  // without checks.
  if (!limit) return null;
  const { monthlyTokens, usedTokens } = limit;
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Monthly spending limit')}</h2>
      <p>
        {translate(
          'AI providers count what Halvo Qimo reads and writes in tokens: a reply draft takes a few thousand. Once the limit is reached, it rests until next month.',
        )}
      </p>
      <p>
        {monthlyTokens === null
          ? translate('{used} tokens used this month. There is no limit.', { used: formatNumber(usedTokens) })
          : translate('{used} of {limit} tokens used this month.', {
              used: formatNumber(usedTokens),
              limit: formatNumber(monthlyTokens),
            })}
      </p>
      {isOwner ? (
        <LimitForm limit={limit} />
      ) : (
        <p className={classes(text.small, text.muted)}>{translate('An Owner can change this.')}</p>
      )}
    </section>
  );
}

function LimitForm({ limit: { monthlyTokens, mostTokens } }: { limit: QimoLimit }) {
  const toast = useToast();
  /** What was typed and is not saved. */
  const [typed, setTyped] = useState<string | null>(null);
  const saving = useMutation({
    mutationFn: changeLimit,
    // `saved` is the token count that was sent. With 5000000 sent, a field still holding "5" gives
    // up its text and follows the stored value again, while "7" typed meanwhile is kept.
    onSuccess: (_, saved) => {
      // What was typed meanwhile stays.
      setTyped((now) => ((Number(now) * MILLION || null) === saved ? null : now));
      toast(translate('Saved'));
    },
  });
  const stored = monthlyTokens === null ? '' : String(monthlyTokens / MILLION);
  // `??` and not `||`: a field that was just emptied holds '', which must count as typed and not
  // bring the stored number back.
  const shown = typed ?? stored;
  const millions = Number(shown);
  // Rounded down, so that the highest number offered stays within `mostTokens`: 50500000 gives 50.
  const most = Math.floor(mostTokens / MILLION);
  // Blank is tested on the text, because `Number('')` is 0 and would fail the range. "12.5", "0"
  // and "x" are refused.
  const isRight = shown.trim() === '' || (Number.isInteger(millions) && millions >= 1 && millions <= most);
  return (
    <form
      className={style.person}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        if (isRight && shown !== stored) saving.mutate(shown.trim() === '' ? null : millions * MILLION);
      }}
    >
      <TextField
        label={translate('Most tokens a month, in millions')}
        hint={translate('Leave it empty for the usual limit.')}
        error={!isRight && translate('A whole number from 1 to {most}.', { most: formatNumber(most) })}
        inputMode="numeric"
        value={shown}
        onChange={({ target }) => setTyped(target.value)}
      />
      <Button
        type="submit"
        variant="secondary"
        busy={saving.isPending}
        disabled={!isRight || shown.trim() === stored}
      >
        {translate('Save')}
      </Button>
      <ErrorNotice error={saving.error} />
    </form>
  );
}
