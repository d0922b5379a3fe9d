/*
 * A drawer takes the person through two steps, asking for the facts and then checking the finished
 * signature, and both steps edit one form that is kept in the unsent store. `submit` reads the
 * step: from the first it either has the words written by the server or goes on with the person's
 * own, and from the second it saves. Both ways to the second step fill the form first and then set
 * `isChecking`. Saving, cancelling and removing end in `leave`, which empties the store, while
 * dismissing the drawer keeps what was typed.
 */
import { useMutation } from '@tanstack/react-query';
import { type ComponentProps, type ReactNode, useId, useState } from 'react';
import type { PersonalSignature } from '#shared/records/signatures.ts';
import { DEFAULT_DISCLAIMER, SIGNATURE_LIMITS } from '#shared/vocabulary/signatures.ts';
import { inEnglish } from '#shared/words.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useQimoStatus } from '#web/foundation/queries.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog, Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { BusinessLogoField } from './business-logo-field.tsx';
import { removeSignature, saveSignature, writeSignature } from './queries.ts';
import style from './signature-dialog.module.css';
import { formFrom, noticeOf, type SignatureForm, signatureFrom, trimOrNull } from './signature-form.ts';
import { SignaturePreview } from './signature-preview.tsx';

type SignatureDialogProps = {
  mine: PersonalSignature;
  /** Of the mailbox beside which the person began. */
  address: string;
  onClose: () => void;
};

type Unsent = { form: SignatureForm | null };
/**
 * A null form means that nothing was typed yet, which differs from a form whose fields were all
 * emptied: the emptied one is kept as it is.
 */
const NOTHING: Unsent = { form: null };

/** First what is known, then the signature as customers will see it, with the words that can be changed. */
export function SignatureDialog({ mine, address, onClose }: SignatureDialogProps) {
  const { signature, logo } = mine;
  // Part of the store's key, so drafts of different memberships on one device stay apart.
  const writer = useMe().me.membership?.id;
  // A click beside the dialog closes it; what was typed is there again when it opens.
  const [store] = useState(() => unsentStore(`signature.${writer}`, NOTHING));
  // Until the first change the form is worked out anew from `mine` on each render. After it the
  // stored copy wins as a whole, so a newer `mine` no longer alters the fields.
  const form = useStore(store).form ?? formFrom(mine, address);
  // Not kept in the store: a dialog that is mounted anew begins at the first step, with the typed
  // words still in it.
  const [isChecking, setChecking] = useState(false);
  const formId = useId();
  const toast = useToast();
  // A name of spaces alone counts as none, because `signatureFrom` trims it and would save an
  // empty one.
  const hasName = form.name.trim() !== '';
  // Builds on what the store holds at that moment, not on the rendered form, so two changes before
  // the next render both survive. The first change copies the whole rendered form: typing a title
  // stores the suggested name and email along with it.
  const change = (changed: Partial<SignatureForm>) =>
    store.set(({ form: typed }) => ({ form: { ...(typed ?? form), ...changed } }));
  // The store is emptied before closing, or the next opening would show the old draft in place of
  // the saved signature.
  function leave() {
    store.set(NOTHING);
    onClose();
  }
  // `signatureFrom` trims the fields, turns blank ones into null and drops the logo tick when
  // there is no logo. If saving fails, `leave` is not reached: the draft and the second step stay,
  // with the error above the fields.
  const saving = useMutation({
    mutationFn: () => saveSignature(signatureFrom(form, logo !== null)),
    onSuccess: () => {
      toast(translate('Signature saved. Your replies now end with it.'));
      leave();
    },
  });
  // False as well while the status is loading or could not be had, so the dialog then offers the
  // way without the writer instead of waiting.
  const hasQimo = useQimoStatus().data?.enabled === true;
  // Takes the name, title and website, and of the notice just whether one is wanted. A phone
  // number or email added here would break what the hint in `AskStep` promises.
  const writing = useMutation({
    mutationFn: () =>
      writeSignature({
        name: form.name.trim(),
        title: trimOrNull(form.title),
        website: trimOrNull(form.website),
        disclaimer: form.hasNotice,
      }),
    // An answer without a title keeps the typed one, but one without a tagline empties that field.
    // With the notice ticked and none in the answer, the usual text goes in; unticked, the old
    // text is cleared. A failed request changes nothing and stays at the first step.
    onSuccess: ({ title, tagline, disclaimer, sample }) => {
      change({
        ...(title && { title }),
        tagline: tagline ?? '',
        disclaimer: form.hasNotice ? (disclaimer ?? DEFAULT_DISCLAIMER) : '',
        madeWithHalvoQimo: true,
        sample,
      });
      setChecking(true);
    },
  });
  // Needs no server. With the notice ticked and no text yet, `noticeOf` puts in the usual one, so
  // the next step has words to show and edit; text from a saved signature is kept, trimmed.
  function checkOwnWords() {
    change({ sample: false, disclaimer: form.hasNotice ? noticeOf(form) : '' });
    setChecking(true);
  }
  // Guards here as well as on the buttons, so a second submit during a request sends nothing. The
  // step is looked at before `hasQimo`: at the second step submitting saves, whether or not the
  // writer is on.
  function submit() {
    if (!hasName || saving.isPending || writing.isPending) return;
    if (isChecking) saving.mutate();
    else if (hasQimo) writing.mutate();
    else checkOwnWords();
  }
  // The submit buttons stand in the footer, outside the form, and reach it through `formId`. The
  // form's key changes with the step, so its fields are mounted anew and the name field takes the
  // focus again after Back.
  return (
    <Drawer
      open
      wide
      onClose={onClose}
      title={signature ? translate('Edit my signature') : translate('Create my signature')}
      footer={
        isChecking ? (
          <>
            <Button type="submit" form={formId} busy={saving.isPending} disabled={!hasName}>
              {translate('Save')}
            </Button>
            <Button variant="secondary" disabled={saving.isPending} onClick={() => setChecking(false)}>
              {translate('Back')}
            </Button>
          </>
        ) : (
          <>
            <Button type="submit" form={formId} disabled={!hasName} busy={writing.isPending}>
              {hasQimo
                ? translate('Create with Halvo Qimo')
                : signature
                  ? translate('Next')
                  : translate('Create')}
            </Button>
            {hasQimo && (
              <Button variant="secondary" disabled={!hasName || writing.isPending} onClick={checkOwnWords}>
                {translate('Without Halvo Qimo')}
              </Button>
            )}
            <Button variant="secondary" onClick={leave}>
              {translate('Cancel')}
            </Button>
            {signature && <RemoveSignature onRemoved={leave} />}
          </>
        )
      }
    >
      <form
        key={isChecking ? 'check' : 'ask'}
        id={formId}
        className={style.form}
        // What somebody wrote now would go with the answer.
        inert={saving.isPending || writing.isPending}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would send the form itself and load the page anew.
          event.preventDefault();
          submit();
        }}
      >
        {isChecking ? (
          <CheckStep {...{ mine, form, change, error: saving.error }} />
        ) : (
          <AskStep {...{ mine, form, change, hasQimo, error: writing.error }} />
        )}
      </form>
    </Drawer>
  );
}

/**
 * Steps hold no copy of the fields: they read `form` and report through `change`, so going back
 * and forth loses nothing.
 */
type StepProps = {
  mine: PersonalSignature;
  form: SignatureForm;
  change: (changed: Partial<SignatureForm>) => void;
};

/**
 * Each of these names a text field of `SignatureForm`. The notice is not among them, since it
 * takes several lines and has its own `TextArea`.
 */
type Line = 'name' | 'title' | 'phone' | 'mobile' | 'email' | 'website' | 'tagline';

/**
 * Ties one text of the form to its field. The caller's props are spread first, so they can't
 * replace the value, the limit or the change handler. A mobile number shares the limit of `phone`.
 */
function LineField({
  field,
  form,
  change,
  ...control
}: Omit<StepProps, 'mine'> & { field: Line } & Omit<ComponentProps<typeof TextField>, 'form' | 'onChange'>) {
  return (
    <TextField
      {...control}
      dir="auto"
      optional={field !== 'name'}
      maxLength={SIGNATURE_LIMITS[field === 'mobile' ? 'phone' : field]}
      value={form[field]}
      onChange={({ target }) => change({ [field]: target.value })}
    />
  );
}

/**
 * A suggested phone number is just a placeholder: left alone, the field stays empty and is saved
 * as null. Suggested names, emails and websites are different, as `formFrom` fills them in and
 * they are saved unless changed.
 */
function AskStep({ mine, form, change, hasQimo, error }: StepProps & { hasQimo: boolean; error: unknown }) {
  const fields = { form, change };
  return (
    <>
      <p>
        {translate(
          'Your own signature, at the end of every reply you send to customers, from any mailbox. It takes the place of the mailbox signature for your replies only.',
        )}
      </p>
      <ErrorNotice error={error} />
      <LineField {...fields} field="name" label={translate('Your name')} autoFocus />
      <LineField
        {...fields}
        field="title"
        label={translate('Job title')}
        placeholder={translate('e.g. Vavado manager')}
      />
      <div className={style.two}>
        <LineField
          {...fields}
          field="phone"
          label={translate('Phone')}
          placeholder={mine.suggested.phone ?? translate('e.g. 604 555 0100')}
        />
        <LineField {...fields} field="mobile" label={translate('Mobile')} />
      </div>
      <LineField {...fields} field="email" label={translate('Email')} inputMode="email" />
      <LineField
        {...fields}
        field="website"
        label={translate('Website')}
        inputMode="url"
        placeholder={inEnglish('www.example.com')}
      />
      <BusinessLogoField mine={mine} isShown={form.showLogo} onShow={(showLogo) => change({ showLogo })} />
      <TickBox
        label={translate('Add a confidentiality notice?')}
        hint={translate(
          'A short line in small print at the end: the email is private, and anyone who gets it by mistake should tell you and delete it.',
        )}
        checked={form.hasNotice}
        onChange={(hasNotice) => change({ hasNotice })}
      />
      <p className={style.hint}>
        {hasQimo
          ? translate(
              'Halvo Qimo writes the job title neatly, a short line about the business and the notice. It is not sent your phone numbers or email. You can change everything before saving.',
            )
          : translate(
              'Next you see the signature as customers will, and can change the words before saving.',
            )}
      </p>
    </>
  );
}

type TickBoxProps = {
  label: string;
  hint?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
};

/**
 * The hint lies inside the label, so a click on it turns the box too, and a screen reader takes it
 * as part of the box's name.
 */
function TickBox({ label, hint, checked, onChange }: TickBoxProps) {
  const id = useId();
  return (
    <label htmlFor={id} className={controls.choice}>
      <input id={id} type="checkbox" checked={checked} onChange={({ target }) => onChange(target.checked)} />
      <span>
        {label}
        {hint && <small>{hint}</small>}
      </span>
    </label>
  );
}

/**
 * The preview reads the same form as the fields below it, so it follows the typing. Emptying the
 * notice here saves null, and the box is then unticked at the next opening; going back and on
 * without the writer puts the usual notice in again.
 */
function CheckStep({ mine, form, change, error }: StepProps & { error: unknown }) {
  const fields = { form, change };
  return (
    <>
      <ErrorNotice error={error} />
      {form.sample && (
        <Notice kind="warn">
          {translate(
            'These words are a sample, written without an AI engine, so they are not about your business. Change them before saving.',
          )}
        </Notice>
      )}
      <SignaturePreview mine={mine} form={form} />
      <LineField {...fields} field="title" label={translate('Job title')} />
      <LineField
        {...fields}
        field="tagline"
        label={translate('A line about the business')}
        hint={translate('Shown in italics under your title. Leave it empty for none.')}
      />
      {form.hasNotice && (
        <TextArea
          label={translate('Confidentiality notice')}
          dir="auto"
          rows={4}
          maxLength={SIGNATURE_LIMITS.disclaimer}
          value={form.disclaimer}
          onChange={({ target }) => change({ disclaimer: target.value })}
        />
      )}
      <p className={style.hint}>
        {translate(
          'Replies go out as plain text with this signature in words, and as a formatted email with this layout. The mailbox’s “we got your email” reply keeps the mailbox signature.',
        )}
      </p>
    </>
  );
}

/**
 * The first press just opens the question; the confirmation removes. `onRemoved` is the dialog's
 * `leave`, so the draft goes too and can't come back as if the signature were still there.
 */
function RemoveSignature({ onRemoved }: { onRemoved: () => void }) {
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  const removing = useAction(removeSignature, () => {
    toast(translate('Your signature was removed. Replies use the mailbox signature again.'));
    onRemoved();
  });
  return (
    <>
      <Button variant="danger" className={style.remove} onClick={() => setAsking(true)}>
        {translate('Remove')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        title={translate('Remove your signature?')}
        text={translate('Your replies will end with the mailbox signature again.')}
        confirmLabel={translate('Remove')}
        danger
        busy={removing.isPending}
        onConfirm={() => removing.mutate()}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
