/*
 * Shows how the link to the CRM stands and lets people with varno.manage make, renew or end it.
 * ConnectedAppsPage reads the link and hands it down: Connection shows it and ends it after a
 * question, and ConnectForm sends an address and a key. Both requests have the cached queries read
 * again once they succeed, so the page changes through useCrmLink and not through state set here.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { CrmLink } from '#shared/records/crm.ts';
import { CRM_KEY_PREFIX } from '#shared/vocabulary/crm.ts';
import { inEnglish } from '#shared/words.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { useCrmLink } from '#web/foundation/queries.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import style from './connections.module.css';
import { linkCrm, unlinkCrm } from './queries.ts';

/** The link to the team's CRM: everyone sees how it stands, Owners and Administrators make and end it. */
export function ConnectedAppsPage() {
  const { data: link, error } = useCrmLink();
  const manages = useCan()('varno.manage');
  // A link that has stopped working still counts as linked: every status but not_connected shows
  // the Connection card. No link yet, because it is loading or failed to load, counts as not
  // linked, but the "Not connected" notice also asks for a link, so nobody reads it before the
  // answer is in.
  const isLinked = link !== undefined && link.status !== 'not_connected';
  // The error and the skeleton appear only while there is no link to show, so a link that was read
  // wins over an error. ConnectForm doesn't wait for the link: whoever may manage it sees the form
  // at once, headed "Connect" until a link turns out to be there.
  return (
    <>
      <PageHead
        title={translate('Connected apps')}
        lead={translate(
          'Halvo Varno works on its own. If your vavado also uses Halvo CRM, connect it here so each ticket knows its client and each client’s file shows their tickets.',
        )}
      />
      <SettingsColumn>
        <h2 className={style.label}>{inEnglish('Halvo CRM')}</h2>
        {!link && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
        {link && !isLinked && !manages && (
          <Notice kind="info">
            {translate('Not connected. An Owner or Administrator can connect Halvo CRM here.')}
          </Notice>
        )}
        {isLinked && <Connection link={link} manages={manages} />}
        {isLinked && <CrmClientAmountsCard />}
        {manages && <ConnectForm isLinked={isLinked} />}
      </SettingsColumn>
    </>
  );
}

function Connection({ link, manages }: { link: CrmLink; manages: boolean }) {
  // The badge and the error notice are independent. Any status but connected reads "Not working",
  // and lastError is shown whenever it is set, whatever the status.
  const { status, organizationName, crmUrl, lastError, connectedAt } = link;
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  // The dialog is closed here and not at the click on confirm, so it stays up and shows as busy
  // while the request runs.
  const ending = useAction(unlinkCrm, () => {
    setAsking(false);
    toast(translate('Disconnected'));
  });
  return (
    <section className={classes(panel.panel, panel.form)} aria-label={translate('Connection')}>
      <div className={style.connection}>
        <div>
          <b dir="auto">{organizationName ?? inEnglish('Halvo CRM')}</b>
          <small dir="ltr">{crmUrl}</small>
        </div>
        <Badge dot tone={status === 'connected' ? 'good' : 'bad'}>
          {status === 'connected' ? translate('Connected') : translate('Not working')}
        </Badge>
        {manages && (
          <Button variant="ghost" size="sm" onClick={() => setAsking(true)}>
            {translate('Disconnect')}
          </Button>
        )}
      </div>
      {lastError && <Notice kind="error">{translateSaid(lastError)}</Notice>}
      <p className={style.about}>
        {translate(
          'Connected {when}. New mail from an address Halvo CRM knows is linked to that client; Halvo CRM keeps a short summary of each linked ticket (never the messages).',
          { when: connectedAt ? formatDateTime(connectedAt) : '' },
        )}
      </p>
      <ConfirmDialog
        open={isAsking}
        title={translate('Disconnect Halvo CRM?')}
        text={translate(
          'Tickets keep the client names they have. Halvo CRM keeps its summaries until the key is revoked there.',
        )}
        confirmLabel={translate('Disconnect')}
        danger
        busy={ending.isPending}
        onConfirm={() => ending.mutate()}
        onCancel={() => setAsking(false)}
      />
    </section>
  );
}

/**
 * Fixed text that reads no data. It appears for everybody once a CRM is linked, with or without
 * varno.manage.
 */
const CrmClientAmountsCard = () => (
  <section className={classes(panel.panel, panel.form)}>
    <h2>{translate('Client amounts on tickets')}</h2>
    <p>
      {translate(
        'Beside each ticket, the customer card shows what Halvo CRM knows about the client. Amounts on it follow each person’s role in Halvo CRM, which can differ from their role here.',
      )}
    </p>
  </section>
);

/**
 * Serves both the first connection and a new key for an existing one. isLinked changes only the
 * heading; the request is the same PUT in both cases.
 */
function ConnectForm({ isLinked }: { isLinked: boolean }) {
  const toast = useToast();
  // Starts empty even when a CRM is linked, so using a new key means entering the address again
  // too.
  const [crmUrl, setCrmUrl] = useState('');
  const [key, setKey] = useState('');
  const connecting = useMutation({
    mutationFn: () => linkCrm({ crmUrl: crmUrl.trim(), key: key.trim() }),
    onSuccess: () => {
      // The key is a secret, so it leaves the state as soon as it has been used, while the address
      // stays in its field. After a failure both stay, ready to be corrected and sent again.
      setKey('');
      toast(translate('Connected to Halvo CRM'));
    },
  });
  // Trimmed in the same way as what is sent, so a field holding only spaces counts as empty and
  // keeps the button disabled.
  const canConnect = crmUrl.trim() !== '' && key.trim() !== '';
  return (
    <form
      className={classes(panel.panel, panel.form)}
      aria-label={translate('Connect')}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        // The same condition as on the button, checked again for the submit itself. While a
        // request is pending, another submit does nothing.
        if (canConnect && !connecting.isPending) connecting.mutate();
      }}
    >
      <h2>{isLinked ? translate('Use a new key') : translate('Connect')}</h2>
      <ol className={style.steps}>
        <li>
          {translate('In Halvo CRM, open')} <b>{translate('More, Add-ons')}</b>
          {translate(', turn on')} <b>{inEnglish('Halvo Varno')}</b> {translate('and choose')}{' '}
          <b>{translate('Make a connection key')}</b>.
        </li>
        <li>{translate('Paste the key and your Halvo CRM address here.')}</li>
      </ol>
      <ErrorNotice error={connecting.error} />
      <TextField
        label={translate('Halvo CRM address')}
        inputMode="url"
        dir="ltr"
        placeholder={inEnglish('https://crm.example.com')}
        value={crmUrl}
        onChange={({ target }) => setCrmUrl(target.value)}
      />
      <TextField
        label={translate('Connection key')}
        dir="ltr"
        autoComplete="off"
        spellCheck={false}
        placeholder={`${CRM_KEY_PREFIX}…`}
        value={key}
        onChange={({ target }) => setKey(target.value)}
      />
      <footer>
        <Button type="submit" busy={connecting.isPending} disabled={!canConnect}>
          {translate('Connect')}
        </Button>
      </footer>
    </form>
  );
}
