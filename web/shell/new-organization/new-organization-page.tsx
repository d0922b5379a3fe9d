/*
 * Lets a signed-in person set up an organization, either as their first, after choosing between
 * joining and founding, or as a further one. Both pages call `useOrganizationForm` and hand its
 * result to `OrganizationForm`, which draws the fields and submits through it. The values live in
 * the page, so they outlast the form when a step replaces it. Submitting sends the request first
 * and refreshes `me` last; a further organization also clears the query cache and moves to `/app`
 * in between.
 */
import { useMutation } from '@tanstack/react-query';
import { type ReactNode, type SubmitEvent, useEffect, useState } from 'react';
import { Link, useNavigate } from 'react-router';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import { ORGANIZATION_LIMITS } from '#shared/vocabulary/organizations.ts';
import { ApiError } from '#web/foundation/api.ts';
import { linkTargetProps } from '#web/foundation/host/crm-embed.ts';
import { isNativeApp } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useCompaniesElsewhere } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { NO_ATTEMPTS, sendOnce } from '#web/foundation/send-once.ts';
import { createStore } from '#web/foundation/store.ts';
import { timeZones } from '#web/foundation/time-zones.ts';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { CompanyElsewherePicker } from '#web/foundation/ui/companies-elsewhere.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard, useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSignOut } from '../sign-in/use-sign-out.ts';
import style from './new-organization.module.css';
import { foundOrganization } from './queries.ts';

/** For people who are signed in and belong to no organization yet. */
export function FirstOrganizationPage() {
  // Undefined until a button is pressed, which is drawn like 'ask'. The effect can thus leave the
  // focus alone when the page opens, yet move it to the heading when Back returns to 'ask'.
  const [step, setStep] = useState<'ask' | 'join' | 'new'>();
  const form = useOrganizationForm(false);
  const { email } = useMe().me.user;
  const shown = step ?? 'ask';
  useEffect(() => {
    // The button that led here is gone. In the form, the first field has the focus.
    if (step && step !== 'new') document.querySelector<HTMLElement>('main h1')?.focus();
  }, [step]);
  const back = (
    <Button variant="ghost" block onClick={() => setStep('ask')}>
      {translate('Back')}
    </Button>
  );
  // The key makes a new card for each step, so its heading and fields are mounted afresh. `form`
  // is held outside the card and keeps what was typed.
  return (
    <Card
      key={shown}
      page={translate('Welcome')}
      title={
        {
          ask: translate('Your team, in one place'),
          join: translate('Join your vavado’s team'),
          new: translate('A new vavado'),
        }[shown]
      }
    >
      {shown === 'ask' && <Ask onJoin={() => setStep('join')} onNew={() => setStep('new')} />}
      {shown === 'join' && (
        <>
          <HowToJoin email={email} />
          {back}
        </>
      )}
      {shown === 'new' && (
        <>
          <p className={text.muted}>
            {translate('First, the name of your vavado. You will be its Owner and can invite your team.')}
          </p>
          <OrganizationForm form={form} submitLabel={translate('Start')}>
            {back}
          </OrganizationForm>
        </>
      )}
      <SignedInAs email={email} />
    </Card>
  );
}

/** Another one, for people who have some. */
export function NewOrganizationPage() {
  // With true, a success empties the cache and leaves for `/app`. With false, only `refresh`
  // follows the request.
  const form = useOrganizationForm(true);
  return (
    <Card page={translate('New organization')} title={translate('A new organization')}>
      <p className={text.muted}>
        {translate(
          'Its own team, channels and inbox, separate from your other organizations. You will be its Owner, and can switch between them from the organization menu.',
        )}
      </p>
      <OrganizationForm form={form} submitLabel={translate('Create organization')}>
        <Link to="/app" className={buttonLook({ variant: 'ghost', block: true })}>
          {translate('Cancel')}
        </Link>
      </OrganizationForm>
    </Card>
  );
}

/** The browser's title stays with each step of the card. */
function Card({ page, title, children }: { page: string; title: string; children: ReactNode }) {
  useDocumentTitle(page);
  return <AuthCard title={title}>{children}</AuthCard>;
}

function Ask({ onJoin, onNew }: { onJoin: () => void; onNew: () => void }) {
  return (
    <>
      <p className={text.muted}>
        {translate(
          'Halvo Varno is where your team talks and answers customers: channels, direct messages, and a shared inbox for your vavado’s email.',
        )}
      </p>
      <Button size="lg" block onClick={onJoin}>
        {translate('Join my vavado’s team')}
      </Button>
      <Button size="lg" variant="secondary" block onClick={onNew}>
        {translate('Set up a new vavado')}
      </Button>
      <p className={classes(text.small, text.muted, style.note)}>
        {translate(
          'Your vavado already uses Halvo Varno? Join it: a new vavado would be a separate, empty one.',
        )}
      </p>
    </>
  );
}

function HowToJoin({ email }: { email: string }) {
  // An element and not a string, so it stands between translated pieces. The word for the device
  // is plain text and can fill a placeholder.
  const address = <b className={style.address}>{email}</b>;
  const device = isNativeApp() ? translate('phone') : translate('computer');
  return (
    <>
      <p>
        {translate('You join with the invitation your vavado sends to')} {address}.
      </p>
      <ol className={style.steps}>
        <li>
          {translate('Ask your vavado’s Owner or an Administrator to invite')} {address}
          {translate(', in Team, Invite someone.')}
        </li>
        <li>{translate('Open the email from Halvo Varno on this {device} and press Join.', { device })}</li>
      </ol>
      <p className={classes(text.small, text.muted, style.note)}>
        {translate(
          'Invited with another address? Sign out and sign in with that one, or ask for an invitation to this one.',
        )}
      </p>
    </>
  );
}

function SignedInAs({ email }: { email: string }) {
  // Used below all three steps, so somebody signed in with the wrong address can leave from any of
  // them.
  const { isSigningOut, signOut } = useSignOut();
  return (
    <footer className={style.footer}>
      <p className={classes(text.small, text.muted)}>
        {translate('Signed in as')} <b className={style.address}>{email}</b>
      </p>
      <Button variant="ghost" block busy={isSigningOut} onClick={signOut}>
        {translate('Sign out')}
      </Button>
    </footer>
  );
}

/** What stands in the form, for as long as the page is there: also while somebody looks how to join. */
function useOrganizationForm(isAnother: boolean) {
  const { refresh } = useMe();
  const navigate = useNavigate();
  // The function itself is passed, so React calls it for the first render only and the list stays
  // the same afterwards.
  const [{ zones, here }] = useState(timeZones);
  const [name, setName] = useState('');
  const [timezone, setTimezone] = useState(here);
  const [company, setCompany] = useState<CompanyElsewhere | null>(null);
  // Made once for the life of the page. A new store on each render would lose what `sendOnce`
  // keeps about earlier tries.
  const [attempts] = useState(() => createStore(NO_ATTEMPTS));
  const founding = useMutation({
    mutationFn: async () => {
      // Stays null without a company, and spreading null below adds no `details`. The company's
      // name is left out because the field's name is sent, which may have been changed since.
      const details = company && {
        address: company.address,
        phone: company.phone,
        email: company.email,
        website: company.website,
      };
      // If this fails, nothing below runs: cache, page and `me` stay as they are, and the error
      // reaches the form through `founding.error`.
      await sendOnce(
        attempts,
        { name: name.trim(), timezone, ...(details && { details }) },
        foundOrganization,
      );
      if (isAnother) {
        // Every answer in it belongs to the organization that was active before.
        appQueryCache.clear();
        // Takes the form's place in the history, so going back from `/app` does not open it again.
        await navigate('/app', { replace: true });
      }
      await refresh();
    },
  });
  return {
    zones,
    name,
    setName,
    timezone,
    setTimezone,
    company,
    // A choice overwrites the name typed so far. Choosing null only drops the company and its
    // details, and leaves name and time zone standing.
    choose: (chosen: CompanyElsewhere | null) => {
      setCompany(chosen);
      if (!chosen) return;
      setName(chosen.name);
      // The select has options only for `zones`, so a zone outside the list would be a value it
      // cannot show. The former one then stays.
      if (zones.includes(chosen.timezone)) setTimezone(chosen.timezone);
    },
    isReady: name.trim() !== '' && timezone !== '',
    // Until the page is replaced.
    isBusy: founding.isPending || founding.isSuccess,
    error: founding.error,
    // Does not check `isReady` or `isBusy`, which is left to the caller. `mutate` puts a failure
    // into `error` and throws nothing.
    submit: () => founding.mutate(),
  };
}

/**
 * The whole result of the hook is handed over, so the form and its page work on the same values.
 */
type OrganizationFormProps = {
  form: ReturnType<typeof useOrganizationForm>;
  submitLabel: string;
  /** The way out. */
  children: ReactNode;
};

function OrganizationForm({ form, submitLabel, children }: OrganizationFormProps) {
  const { zones, name, timezone, company, isReady, isBusy, error } = form;
  const companies = useCompaniesElsewhere();
  const { accountUrl } = useMe().me;
  const submit = (event: SubmitEvent) => {
    // The browser would otherwise send the form itself and load the page anew.
    event.preventDefault();
    // The name must have more than spaces and a zone must be chosen. Since `isBusy` also covers
    // success, a second submit in the moment before the page changes does not found another
    // organization.
    if (isReady && !isBusy) form.submit();
  };
  // `noValidate` leaves the checks to `isReady`. While busy, the name is read-only, which lets it
  // keep the focus; a select has no such state and is disabled. The empty zone option is there
  // only until a zone is chosen. Underscores are replaced just for display: `America/New_York`
  // reads "America/New York", but its value is unchanged.
  return (
    <form noValidate onSubmit={submit} className={style.form}>
      <ErrorNotice error={error} />
      {error instanceof ApiError && error.code === 'address' && !isNativeApp() && (
        <a
          href={accountUrl}
          {...linkTargetProps()}
          className={buttonLook({ variant: 'secondary', block: true })}
        >
          {translate('Your Halvo Account')}
        </a>
      )}
      <CompanyElsewherePicker companies={companies} onChoose={form.choose} />
      <TextField
        autoFocus
        dir="auto"
        label={translate('Vavado name')}
        hint={
          company &&
          translate('From {product}, with its contact details. You can change it.', {
            product: company.productName,
          })
        }
        autoComplete="organization"
        placeholder={translate('e.g. Ledger Lane Accounting')}
        maxLength={ORGANIZATION_LIMITS.name}
        value={name}
        readOnly={isBusy}
        onChange={({ target }) => form.setName(target.value)}
      />
      <Select
        label={translate('Time zone')}
        value={timezone}
        disabled={isBusy}
        onChange={({ target }) => form.setTimezone(target.value)}
      >
        {timezone === '' && <option value="">{translate('Choose your vavado’s time zone')}</option>}
        {zones.map((zone) => (
          <option key={zone} value={zone}>
            {zone.replaceAll('_', ' ')}
          </option>
        ))}
      </Select>
      <Button type="submit" size="lg" block busy={isBusy} disabled={!isReady}>
        {submitLabel}
      </Button>
      {children}
    </form>
  );
}
