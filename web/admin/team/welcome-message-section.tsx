/*
 * Edits the greeting for newcomers and the channel in which they are announced. The form keeps
 * only what was changed and lays it over the stored settings, so an untouched field shows a
 * colleague's change as soon as the settings are read again. Saving sends those edits, puts the
 * answer into the query cache and then drops the edits, unless they have changed in the meantime.
 */
import { useMutation } from '@tanstack/react-query';
import type { FormEvent } from 'react';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { VavadoSettingsChange } from '#shared/rules/vavado-settings.ts';
import { WELCOME_TEXT_MAX } from '#shared/vocabulary/vavado-settings.ts';
import { useChannels } from '#web/chat/public/queries.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { byName } from '#web/foundation/name-order.ts';
import { changeSettings, useVavadoSettings, vavadoSettingsQuery } from '#web/foundation/queries.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * A field that is absent was not touched. For the channel, null is a choice of its own: announce
 * nowhere.
 */
type Edits = Pick<VavadoSettingsChange, 'welcomeText' | 'announceTeamJoinsIn'>;
const NOTHING: Edits = {};

/** How newcomers are greeted, and where the team hears of them. */
export function WelcomeMessageSection() {
  // The form is mounted only once the settings are there, so it never has to show or save a guess.
  const { data: settings } = useVavadoSettings();
  return settings ? <WelcomeForm settings={settings} /> : null;
}

/** What was edited here is kept and sent; all else follows what colleagues change. */
function WelcomeForm({ settings }: { settings: VavadoSettings }) {
  const toast = useToast();
  const { form: edits, change, clear, store } = useUnsentForm('welcome', NOTHING);
  // An emptied text is kept as an edit, since ?? falls back only for null and undefined.
  const text = edits.welcomeText ?? settings.welcomeText;
  // Here ?? would be wrong: after choosing Off the edit is null, and it would bring the stored
  // channel back. Only undefined means untouched.
  const channelId =
    edits.announceTeamJoinsIn === undefined ? settings.announceTeamJoinsIn?.id : edits.announceTeamJoinsIn;
  const trimmed = text.trim();
  // Judged without the spaces around it, as it will be sent. "Hi {name}" passes, while "Hi" and a
  // text of spaces do not, since the placeholder must be there.
  const isGood = trimmed !== '' && trimmed.length <= WELCOME_TEXT_MAX && trimmed.includes('{name}');
  const saving = useMutation({
    // Trimming happens here and not before mutate, so that the variables stay the very object from
    // the form, which onSuccess compares. An untouched text is left out of the request.
    mutationFn: (edited: Edits) =>
      changeSettings(
        edited.welcomeText === undefined ? edited : { ...edited, welcomeText: edited.welcomeText.trim() },
      ),
    onSuccess: async (answer, sent) => {
      // The cache gets the new settings before the edits go. The other way round, the fields would
      // show the old values for a moment.
      await showAnswer(vavadoSettingsQuery, answer);
      // If something was typed while the save was running, the form holds another object than the
      // one sent, and those edits stay for the next save.
      if (store.get() === sent) clear();
      toast(translate('Saved'));
    },
  });
  function submit(event: FormEvent) {
    event.preventDefault();
    // Repeats the button's conditions, because a form can be submitted by other means than a press
    // on it.
    if (isGood && !saving.isPending) saving.mutate(edits);
  }
  // The hint passes {name} as the value of its own placeholder, so that the braces reach the
  // reader as they must be typed.
  return (
    <form
      className={classes(panel.panel, panel.form)}
      aria-label={translate('When someone joins')}
      noValidate
      onSubmit={submit}
    >
      <h2>{translate('When someone joins')}</h2>
      <TextField
        label={translate('Welcome message')}
        hint={translate('{name} becomes their @mention. Say hi posts it as the person who taps it.', {
          name: '{name}',
        })}
        maxLength={WELCOME_TEXT_MAX}
        value={text}
        onChange={({ target }) => change({ welcomeText: target.value })}
      />
      <ChannelSelect
        chosen={channelId ?? null}
        stored={settings.announceTeamJoinsIn}
        onChange={(announceTeamJoinsIn) => change({ announceTeamJoinsIn })}
      />
      <footer>
        <Button type="submit" variant="secondary" disabled={!isGood} busy={saving.isPending}>
          {translate('Save')}
        </Button>
      </footer>
      <ErrorNotice error={saving.error} />
    </form>
  );
}

type ChannelSelectProps = {
  chosen: string | null;
  stored: VavadoSettings['announceTeamJoinsIn'];
  onChange: (channelId: string | null) => void;
};

/**
 * Offers the channels that are neither private nor archived, and adds the stored one when it is
 * not among them. Without that option the select could not show the current setting, which also
 * matters while the channels are still loading.
 */
function ChannelSelect({ chosen, stored, onChange }: ChannelSelectProps) {
  const channels = byName(
    (useChannels().data ?? [])
      .filter((channel) => !channel.private && !channel.archived)
      .map(({ id, title }) => ({ id, name: title })),
  );
  // It may have become private or have been archived since.
  const isMissing = stored !== null && !channels.some(({ id }) => id === stored.id);
  // An option's value is a string, so Off is the empty string in the select and null everywhere
  // else.
  return (
    <Select
      label={translate('Announce new teammates in')}
      value={chosen ?? ''}
      onChange={({ target }) => onChange(target.value || null)}
    >
      <option value="">{translate('Off')}</option>
      {[...channels, ...(isMissing ? [stored] : [])].map(({ id, name }) => (
        <option key={id} value={id}>
          #{name}
        </option>
      ))}
    </Select>
  );
}
