/*
 * Lets people edit what Halvo Qimo reads about the business before it writes. The form holds only
 * the fields somebody changed, and lays them over the loaded profile and the empty one for
 * display. Saving sends those edits alone, and afterwards drops the ones that still equal what was
 * saved. That way fields nobody touched here keep following the server, and words typed during a
 * save stay.
 */
import { useMutation } from '@tanstack/react-query';
import type { BusinessProfile } from '#shared/rules/qimo-setup.ts';
import { EMPTY_PROFILE } from '#shared/vocabulary/qimo-setup.ts';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveProfile, useProfile } from '../settings/queries.ts';

/**
 * The form with nothing changed: no keys at all, as opposed to keys with empty values, which would
 * count as edits.
 */
const NO_EDITS: Partial<BusinessProfile> = {};
/**
 * The upper end for the team size.
 */
const MOST_PEOPLE = 100_000;

/** As it is typed: nothing is no answer, and nobody is not a team. */
export function teamSizeFrom(typed: string): number | null {
  // Has to come first: Number('') is 0, which the next line would turn into a team of 1.
  if (typed.trim() === '') return null;
  // Cuts off fractions and keeps the result between 1 and the maximum: "12.7" gives 12, "-4" gives
  // 1 and "250000" gives 100000. Text that is no number gives NaN, which `||` turns into 1, as it
  // does with 0.
  return Math.min(MOST_PEOPLE, Math.max(1, Math.trunc(Number(typed)) || 1));
}

/** What was typed while it was being saved stays. */
const withoutSaved = (now: Partial<BusinessProfile>, saved: Partial<BusinessProfile>) =>
  Object.fromEntries(
    Object.entries(now).filter(([field, value]) => value !== saved[field as keyof BusinessProfile]),
  ) as Partial<BusinessProfile>;

/** What Halvo Qimo reads before it writes. Only what somebody edits here is theirs: all else follows their colleagues. */
export function BusinessProfileCard() {
  // Waiting and failing are told apart only as long as there is no data. After that the form
  // stays, whatever a later load brings.
  const { data, error, isPending } = useProfile();
  const toast = useToast();
  const { form: edits, change, clear, wasWritten, store } = useUnsentForm('qimo-profile', NO_EDITS);
  const saving = useMutation({
    mutationFn: saveProfile,
    // Works on the edits as they are now, not as they were when the save began. If goals "A" and
    // region "Kent" were saved and goals say "AB" by now, only goals "AB" remain as an edit, and
    // Save stays enabled for them.
    onSuccess: (_, saved) => {
      store.set((now) => withoutSaved(now, saved));
      toast(translate('Saved'));
    },
  });
  // Shared by the waiting state and the form, so the title does not change when the data arrives.
  const heading = <h2>{translate('About your business')}</h2>;
  if (!data) {
    return (
      <section className={classes(panel.panel, panel.form)}>
        {heading}
        {isPending ? <SkeletonRows rows={4} /> : <ErrorNotice error={error} />}
      </section>
    );
  }
  const { profile } = data;
  // Later spreads win: the empty profile fills gaps, the stored one covers it, and edits cover
  // both. An edit counts by its key, so a team size cleared to null hides the stored number.
  // Before anyone has saved a profile, spreading the missing one adds nothing.
  const shown: BusinessProfile = { ...EMPTY_PROFILE, ...profile, ...edits };
  // Without a stored profile there is no time to show, and the line about the last change is left
  // out.
  const when = profile && formatDateTime(profile.updatedAt);
  return (
    <section className={panel.panel}>
      <form
        className={panel.form}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          // Counts the edited fields and not their values, so clearing a field can be saved, too.
          // The check for a running save keeps a second submit from sending the same edits twice.
          if (!saving.isPending && Object.keys(edits).length > 0) saving.mutate(edits);
        }}
      >
        {heading}
        <p>
          {translate(
            'Halvo Qimo uses this for every setup and reply draft, so its words fit your business. Only Owners and Administrators can change it.',
          )}
        </p>
        {wasWritten && <BegunEarlier onAfresh={clear} />}
        <TextField
          label={translate('Business name')}
          maxLength={120}
          value={shown.businessName}
          onChange={({ target }) => change({ businessName: target.value })}
        />
        <VoiceTextField
          label={translate('What you do')}
          rows={3}
          maxLength={1500}
          value={shown.whatWeDo}
          onChange={(whatWeDo) => change({ whatWeDo })}
        />
        <TextField
          label={translate('Your customers')}
          maxLength={1000}
          value={shown.customers}
          onChange={({ target }) => change({ customers: target.value })}
        />
        <TextField
          label={translate('What matters most to you right now')}
          maxLength={1000}
          value={shown.goals}
          onChange={({ target }) => change({ goals: target.value })}
        />
        <div className={panel.two}>
          <TextField
            label={translate('How many people answer customers')}
            optional
            inputMode="numeric"
            value={shown.teamSize ?? ''}
            onChange={({ target }) => change({ teamSize: teamSizeFrom(target.value) })}
          />
          <TextField
            label={translate('Where you work')}
            optional
            maxLength={120}
            value={shown.region}
            onChange={({ target }) => change({ region: target.value })}
          />
        </div>
        <ErrorNotice error={saving.error} />
        {profile && when && (
          <p className={classes(text.small, text.muted)}>
            {profile.updatedBy
              ? translate('Last changed {when} by {name}.', { when, name: profile.updatedBy })
              : translate('Last changed {when}.', { when })}
          </p>
        )}
        <footer>
          <Button type="submit" busy={saving.isPending} disabled={Object.keys(edits).length === 0}>
            {translate('Save')}
          </Button>
        </footer>
      </form>
    </section>
  );
}
