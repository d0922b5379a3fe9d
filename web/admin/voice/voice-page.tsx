/*
 * Shows whether dictation is on and lets those who manage the organization switch it. The page
 * reads the voice status and hands it to the card; the card writes the server's answer to a switch
 * back into the same query. That makes the page draw again, and the word lists appear or go with
 * it. Switching on happens at once, while switching off passes through a confirmation.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { Mic } from 'lucide-react';
import { useState } from 'react';
import type { VoiceStatus } from '#shared/records/voice.ts';
import { switchVoice, voiceStatusQuery } from '#web/foundation/dictation/queries.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Switch } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { translate } from '#web/foundation/words.ts';
import { VoiceWordsSection } from './voice-words-section.tsx';

/** Where a team switches dictation on, and people teach it their words. */
export function VoiceSettingsPage() {
  // Also for those who switch it on and do not chat themselves.
  const { data: voice, error, isPending } = useQuery(voiceStatusQuery);
  // During the first load the error is still null and the skeleton shows; if that load fails, the
  // error takes its place. Once there is data the card stays, even when a later refresh fails. The
  // word lists need Voice to be both available and enabled.
  return (
    <>
      <PageHead
        title={translate('Voice')}
        lead={translate(
          'Talk instead of typing in chat and in email replies. Your words appear in the box for you to check before sending.',
        )}
      />
      <SettingsColumn>
        {voice ? <VoiceCard voice={voice} /> : <ErrorNotice error={error} />}
        {isPending && <SkeletonRows rows={3} />}
        {voice?.available && voice.enabled && <VoiceWordsSection />}
      </SettingsColumn>
    </>
  );
}

function VoiceCard({ voice }: { voice: VoiceStatus }) {
  const { available, enabled, enabledAt, enabledBy } = voice;
  // Decides between a working switch and a plain badge. The switch also needs Voice to be
  // available, so a manager sees the badge too where it is not.
  const manages = useCan()('varno.manage');
  const [isAsking, setAsking] = useState(false);
  const switching = useMutation({
    mutationFn: switchVoice,
    // Returning the result makes the mutation wait for it, so the switch stays disabled until the
    // cached status has been brought up to date.
    onSuccess: (answer) => showAnswer(voiceStatusQuery, answer),
    // Runs after a failure too: the dialog closes, and the error shows in the card rather than
    // behind the dialog. After switching on it changes nothing, as no dialog was open.
    onSettled: () => setAsking(false),
  });
  const state = enabled ? translate('On') : translate('Off');
  // Without a time the whole line about who switched it on is left out. With a time but no name,
  // the shorter sentence is used.
  const when = enabledAt && formatDateTime(enabledAt);
  return (
    <section className={classes(panel.panel, panel.form)}>
      <header className={panel.title}>
        <Mic />
        <h2>{translate('Voice')}</h2>
        {manages && available ? (
          <label>
            {state}
            <Switch
              checked={enabled}
              aria-label={translate('Voice')}
              disabled={switching.isPending}
              onChange={() => {
                // The switch is drawn from enabled, not from the press, so it does not move while
                // the question is open, and cancelling has nothing to undo. The request to switch
                // off comes from the dialog's confirm button.
                if (enabled) setAsking(true);
                else switching.mutate(true);
              }}
            />
          </label>
        ) : (
          <Badge dot tone={enabled ? 'good' : 'sky'}>
            {state}
          </Badge>
        )}
      </header>
      <p>
        {translate(
          'Press the voice button next to the box you are writing in, speak, and press it again. Works in English, French, Spanish and other European languages. Recordings are written down on Halvo’s own servers and are not kept; nothing is sent to an outside AI company.',
        )}
      </p>
      {!available && (
        <Notice kind="info">{translate('Voice is not available on this Halvo Varno yet.')}</Notice>
      )}
      {enabled && when && (
        <p className={classes(text.small, text.muted)}>
          {enabledBy
            ? translate('Switched on {when} by {name}.', { when, name: enabledBy })
            : translate('Switched on {when}.', { when })}
        </p>
      )}
      {!manages && (
        <p className={classes(text.small, text.muted)}>
          {translate('An Owner or Administrator can switch Voice on or off.')}
        </p>
      )}
      <ErrorNotice error={switching.error} />
      <ConfirmDialog
        open={isAsking}
        title={translate('Switch Voice off?')}
        text={translate('The voice button goes away for everyone here until it is switched on again.')}
        confirmLabel={translate('Switch off')}
        danger
        busy={switching.isPending}
        onConfirm={() => switching.mutate(false)}
        onCancel={() => setAsking(false)}
      />
    </section>
  );
}
