/*
 * Edits the organization's name, time zone and contact details. What is shown is laid together
 * from two sources: the saved details and, over them, the edits kept by useUnsentForm. An edit
 * lives as long as it differs from the saved value, and a save sends just the edits. When the save
 * has gone through, the edits that were sent are dropped and the fields show the saved details
 * again.
 */
import { useMutation } from '@tanstack/react-query';
import type { OrganizationDetails } from '#shared/records/organizations.ts';
import { ORGANIZATION_LIMITS } from '#shared/vocabulary/organizations.ts';
import { inEnglish } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { timeZonesWith } from '#web/foundation/time-zones.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './organization.module.css';
import { saveOrganization, type TypedDetails } from './queries.ts';

/**
 * Stands outside the component so that the hook is given the same object at every render.
 */
const UNCHANGED: Partial<TypedDetails> = {};

/** Holds only what somebody edited: the other fields follow what colleagues save meanwhile, and are not sent. */
export function DetailsForm({ details }: { details: OrganizationDetails }) {
  const { canEdit } = details;
  const { refresh } = useMe();
  const toast = useToast();
  // The fields that are missing from edited are the untouched ones. An empty object therefore
  // means that nothing waits to be saved.
  const { form: edited, store, wasWritten, clear } = useUnsentForm('organization', UNCHANGED);
  const saving = useMutation({
    mutationFn: saveOrganization,
    // Here sent is the set of edits as it was when the save began, while written is what is there
    // now. If “North” was sent as the name and “North Shore” has been typed since, the two differ
    // and the name stays as an edit; a phone number that was sent and not touched again is
    // dropped.
    onSuccess: async (_, sent) => {
      // What was typed while this was on its way still waits.
      store.set((written) => without(written, (field, typed) => sent[field] === typed));
      toast(translate('Saved'));
      // The details are saved already. If this rejected, the mutation would count as failed and
      // show an error beside the message that all was saved. Waiting for it also keeps the button
      // busy until it has ended.
      await refresh().catch(() => {});
    },
  });
  // A detail that is not set counts as empty text. So a field that was empty, typed in and emptied
  // again is equal to the stored one and leaves no edit.
  const stored = (field: keyof TypedDetails) => details[field] ?? '';
  // Has to be ?? and not ||: a field that somebody emptied holds '' as its edit, and with || the
  // stored value would jump back into it.
  const valueOf = (field: keyof TypedDetails) => edited[field] ?? stored(field);
  // Gives a field its value and its handler, to be spread into the input. The name passed here is
  // the key under which the edit is kept and sent.
  const field = (name: keyof TypedDetails) => ({
    value: valueOf(name),
    // Adds the new text and then drops every edit that equals the stored value. With “North”
    // stored, typing “Norths” gives an edit of the name, and deleting the last letter removes it
    // again. Edits of other fields go as well if a colleague has meanwhile saved the same text.
    onChange: ({ target: { value } }: { target: { value: string } }) =>
      store.set((written) => without({ ...written, [name]: value }, (its, typed) => typed === stored(its))),
  });
  // The form has noValidate, so the browser does not enforce the required name and this does. A
  // name of spaces alone is refused too; the trimming is for this test and does not alter what is
  // sent.
  const canSave = valueOf('name').trim() !== '';
  return (
    <form
      noValidate
      className={style.details}
      onSubmit={(event) => {
        event.preventDefault();
        // The button is disabled under the first condition, but the form may be submitted in other
        // ways. The second keeps two saves from overlapping.
        if (canSave && !saving.isPending) saving.mutate(edited);
      }}
    >
      <ErrorNotice error={saving.error} />
      {wasWritten && <BegunEarlier onAfresh={clear} />}
      <section className={panel.panel}>
        <fieldset className={panel.form} disabled={!canEdit}>
          <h2>{translate('Name and time zone')}</h2>
          <TextField
            {...field('name')}
            dir="auto"
            required
            label={translate('Name')}
            hint={translate('Shown to your team in Halvo Varno, and in the invitations it sends.')}
            autoComplete="organization"
            maxLength={ORGANIZATION_LIMITS.name}
          />
          <Select
            {...field('timezone')}
            label={translate('Time zone')}
            hint={translate('Used for “today”, and when Halvo Varno emails people about unread messages.')}
          >
            {timeZonesWith(valueOf('timezone')).map((zone) => (
              <option key={zone} value={zone}>
                {zone.replaceAll('_', ' ')}
              </option>
            ))}
          </Select>
        </fieldset>
      </section>
      <section className={panel.panel}>
        <fieldset className={panel.form} disabled={!canEdit}>
          <h2>{translate('Contact details')}</h2>
          <TextArea
            {...field('address')}
            dir="auto"
            optional
            rows={3}
            label={translate('Address')}
            maxLength={ORGANIZATION_LIMITS.address}
          />
          <div className={panel.two}>
            <TextField
              {...field('phone')}
              optional
              type="tel"
              label={translate('Phone')}
              maxLength={ORGANIZATION_LIMITS.phone}
            />
            <TextField
              {...field('email')}
              optional
              type="email"
              label={translate('Email')}
              placeholder={canEdit ? inEnglish('hello@example.com') : undefined}
              maxLength={ORGANIZATION_LIMITS.email}
            />
          </div>
          <TextField
            {...field('website')}
            optional
            inputMode="url"
            label={translate('Website')}
            placeholder={canEdit ? inEnglish('example.com') : undefined}
            maxLength={ORGANIZATION_LIMITS.website}
          />
        </fieldset>
      </section>
      {canEdit && (
        <footer>
          <Button type="submit" busy={saving.isPending} disabled={!canSave}>
            {translate('Save')}
          </Button>
        </footer>
      )}
    </form>
  );
}

/**
 * Gives a new object without the edits for which isOver says true, and leaves the one passed in as
 * it is. Both callers use it to take away edits that are settled: equal to the stored value, or
 * equal to what was just sent.
 */
function without(
  edited: Partial<TypedDetails>,
  isOver: (field: keyof TypedDetails, typed: string) => boolean,
): Partial<TypedDetails> {
  // Object.entries knows its keys as plain strings, hence the cast. It holds as long as nothing
  // but the fields of TypedDetails is put into the edits.
  const left = Object.entries(edited).filter(([field, typed]) => !isOver(field as keyof TypedDetails, typed));
  return Object.fromEntries(left);
}
