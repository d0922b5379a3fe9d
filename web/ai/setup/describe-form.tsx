/*
 * Takes a free description of what the inbox should do, with an optional kind of business, and
 * asks the server for a setup made from it. Picking a kind fills in its sample text unless
 * somebody has written their own. Both values live in one unsent form, and `change` tells the
 * parent before it stores anything. A submit sends the current form object; success clears the
 * form if that object is still the stored one, and then calls `onDone`.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { INDUSTRIES, INDUSTRY_ORDER, type Industry } from '#shared/vocabulary/qimo-setup.ts';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { createSetup } from './queries.ts';
import style from './setup.module.css';

/**
 * Without the check, a kind missing from INDUSTRY_ORDER would get -1 and sort first; the length of
 * INDUSTRIES puts it behind the listed ones. Several missing kinds share that place, and as
 * toSorted is stable they keep their order in INDUSTRIES.
 */
const placeOf = (key: Industry) => {
  const place = INDUSTRY_ORDER.indexOf(key);
  return place < 0 ? INDUSTRIES.length : place;
};
const kinds = INDUSTRIES.toSorted((one, other) => placeOf(one.key) - placeOf(other.key));
/**
 * The texts `pick` can put in by itself. It compares against them to tell a sample from somebody's
 * own words.
 */
const samples: readonly string[] = INDUSTRIES.map(({ about }) => about);

type Described = { about: string; industry: Industry | null };
const NOTHING: Described = { about: '', industry: null };

type SetupDescribeFormProps = {
  /** Hears of each change, and keeps the form there. */
  onWrite: () => void;
  onDone: () => void;
  /**
   * Undefined where there is nothing to go back to; the Cancel button is then left out.
   */
  onCancel: (() => void) | undefined;
};

export function SetupDescribeForm({ onWrite, onDone, onCancel }: SetupDescribeFormProps) {
  // `change` stays inside `unsent`, so that the name is free for the wrapper below, which the
  // fields and `pick` must use for the parent to hear of it.
  const { form, store, clear, wasWritten, ...unsent } = useUnsentForm('qimo-setup', NOTHING);
  const { about, industry } = form;
  // One for each showing of the form: a submit that is repeated leads to the same set-up.
  const [key] = useState(() => `varno-${crypto.randomUUID()}`);
  const creating = useMutation({
    // Spreading null adds nothing, so without a pick the request has no `industry` field.
    mutationFn: (asked: Described) =>
      createSetup({ about: asked.about, ...(asked.industry && { industry: asked.industry }) }, key),
    onSuccess: (_, asked) => {
      // What was written on meanwhile is there for the next one.
      if (store.get() === asked) clear();
      onDone();
    },
  });
  const change = (next: Partial<Described>) => {
    onWrite();
    unsent.change(next);
  };
  /** What somebody wrote or said themselves is never written over. */
  const pick = (kind: (typeof kinds)[number]) => {
    // A second press on the picked kind unpicks it and leaves the text as it is.
    if (kind.key === industry) return change({ industry: null });
    // The match is exact: a sample with one letter changed counts as somebody's own and survives
    // the next pick, while an untouched sample, or mere spaces, gives way to the new kind's text.
    const isOwn = about.trim() !== '' && !samples.includes(about);
    return change({ industry: kind.key, about: isOwn ? about : kind.about });
  };
  return (
    <form
      className={style.form}
      onSubmit={(event) => {
        event.preventDefault();
        // A submit that comes while the request still runs is dropped.
        if (!creating.isPending) creating.mutate(form);
      }}
    >
      <div>
        <p>
          <b>{translate('What should your inbox do?')}</b>
        </p>
        <p className={text.soft}>
          {translate(
            'Say it in your own words, typed or spoken. Halvo Qimo suggests how to set Halvo Varno up, and you choose what to keep.',
          )}
        </p>
      </div>
      {wasWritten && <BegunEarlier onAfresh={clear} />}
      <div role="group" aria-label={translate('Start from a kind of business')}>
        <p className={classes(text.small, text.muted)}>
          {translate('Start from a kind of business, then change the words to fit yours.')}
        </p>
        <div className={style.kinds}>
          {kinds.map((kind) => (
            <Button
              key={kind.key}
              variant="secondary"
              size="sm"
              aria-pressed={kind.key === industry}
              className={kind.key === industry ? style.picked : undefined}
              onClick={() => pick(kind)}
            >
              {kind.name}
            </Button>
          ))}
        </div>
      </div>
      <VoiceTextField
        label={translate('Tell Halvo Qimo')}
        optional
        rows={6}
        maxLength={3000}
        hint={translate(
          'The emails you get, which need no answer, what you answer again and again, who should take new tickets, how you sign off.',
        )}
        placeholder={translate(
          'For example: clients send us documents and questions about their returns; receipts from our bank need no answer; we want tickets shared fairly between the four of us.',
        )}
        value={about}
        onChange={(words) => change({ about: words })}
      />
      <ErrorNotice error={creating.error} />
      <footer className={style.buttons}>
        <Button type="submit" busy={creating.isPending}>
          {translate('Suggest my setup')}
        </Button>
        {onCancel && (
          <Button variant="secondary" onClick={onCancel}>
            {translate('Cancel')}
          </Button>
        )}
      </footer>
    </form>
  );
}
