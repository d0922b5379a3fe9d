/*
 * Lets a person choose whether dictation is polished by itself, and in which tone. Both controls
 * save on change, with no save button. The choice is written into the cached settings before the
 * server answers, so the card, which draws from that cache, shows it right away. The server's
 * answer then replaces it, or a failure puts the earlier settings back and reads them again.
 */
import { useMutation } from '@tanstack/react-query';
import type { PolishSettings } from '#shared/records/voice.ts';
import { POLISH_TONE_LABELS, POLISH_TONES } from '#shared/vocabulary/dictation.ts';
import {
  changePolishSettings,
  polishSettingsQuery,
  usePolishSettings,
} from '#web/foundation/dictation/queries.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * One control sends one field, and the other setting is left as it was.
 */
type Change = Partial<Pick<PolishSettings, 'autoPolish' | 'tone'>>;

/** How the person likes their words polished. Nothing where Halvo Qimo does not polish. */
export function PolishSettingsCard() {
  const { data: settings } = usePolishSettings();
  const toast = useToast();
  const saving = useMutation({
    mutationFn: changePolishSettings,
    // One after the other: the last answer is the newest.
    scope: { id: 'polish' },
    // Whatever this returns is handed to onError as its third argument, which is how the rollback
    // gets the earlier settings.
    onMutate: async (change: Change) => {
      const { queryKey } = polishSettingsQuery;
      // A read already under way could finish late and write the old settings over the new choice,
      // so it is cancelled before the cache is touched.
      await appQueryCache.cancelQueries({ queryKey, exact: true });
      const before = appQueryCache.getQueryData(queryKey);
      // Ticking the box merges { autoPolish: true } and keeps the tone. With nothing cached, now
      // is undefined and stays so, which avoids storing half a settings object.
      appQueryCache.setQueryData(queryKey, (now) => now && { ...now, ...change });
      return before;
    },
    onSuccess: async (answer) => {
      await showAnswer(polishSettingsQuery, answer);
      toast(translate('Saved'));
    },
    // The rollback is skipped when nothing was cached before. The fresh read follows in either
    // case and settles what the server really holds.
    onError: (_, __, before) => {
      if (before) appQueryCache.setQueryData(polishSettingsQuery.queryKey, before);
      // Without an answer it may have been saved all the same.
      void appQueryCache.invalidateQueries(polishSettingsQuery);
    },
  });
  // Covers loading and a failed load as well as polish being unavailable, so the card appears only
  // once the settings say it can be used.
  if (!settings?.available) return null;
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Polish')}</h2>
      <p>
        {translate(
          'Halvo Qimo can tidy what you dictate: grammar and punctuation, the “uh”s and “you know”s out, laid out as a message or an email. Any box with text also has a Polish button, with a tone and a kind of message (a collection, a reminder…).',
        )}
      </p>
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={settings.autoPolish}
          onChange={({ target }) => saving.mutate({ autoPolish: target.checked })}
        />
        <span>
          {translate('Polish what I dictate as soon as it is written down')}
          <small>
            {translate(
              'Only your own dictation, in the tone below. Undo puts your own words back. Your words then take a few seconds longer to appear: once written down, they go to Halvo Qimo to be tidied.',
            )}
          </small>
        </span>
      </label>
      <RadioChoices
        legend={translate('Tone')}
        name="polish-tone"
        value={settings.tone}
        onChange={(tone) => saving.mutate({ tone })}
        options={POLISH_TONES.map((value) => ({ value, label: translate(POLISH_TONE_LABELS[value]) }))}
      />
      {settings.autoPolish && (
        <Notice kind="info">
          {translate('Each polish uses Halvo Qimo and counts toward its monthly spending limit.')}
        </Notice>
      )}
      <ErrorNotice error={saving.error} />
    </section>
  );
}
