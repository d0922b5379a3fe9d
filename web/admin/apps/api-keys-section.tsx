/*
 * Lists the API keys, makes new ones and revokes them. What is typed lives in an unsent-form
 * store, while the answer with the new secret goes into component state, so its box disappears
 * when the section unmounts. Submitting trims the name, sends it through `sendOnce`, shows the
 * secret above the list and clears the form if it still holds the name that was sent. Each row
 * asks for confirmation and revokes its own key.
 */
import { useMutation } from '@tanstack/react-query';
import { KeyRound, Plus } from 'lucide-react';
import { useState } from 'react';
import type { ApiKey } from '#shared/records/apps.ts';
import { APP_LIMITS, type ApiKeyAccess } from '#shared/vocabulary/apps.ts';
import { inEnglish } from '#shared/words.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { formatDateTime } from '#web/foundation/format.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { RadioChoices, TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { SecretOnceBox } from '../secret-once-box.tsx';
import style from './apps.module.css';
import { makeApiKey, revokeApiKey, useApiKeys } from './queries.ts';

/**
 * The form starts with the narrower access, so a key can write only if someone picks that.
 */
const UNNAMED: { name: string; access: ApiKeyAccess } = { name: '', access: 'read' };

/** Keys for scripts, each of which acts as whoever made it. */
export function ApiKeysSection() {
  const { data: keys, error } = useApiKeys();
  const { form, change, clear, store, sendOnce } = useUnsentForm('new-api-key', UNNAMED);
  const { name, access } = form;
  const making = useMutation({
    // `key` has the form's type, but what arrives is the copy with a trimmed name that the submit
    // handler makes. `onSuccess` gets that same copy as `sent`.
    mutationFn: (key: typeof form) => sendOnce(key, makeApiKey),
    // Names are compared, not objects, because the copy that was sent is never the stored object
    // itself. With " Report " in the field, "Report" is sent and still matches after trimming, so
    // the form is cleared. If "Backup" has been typed by the time the answer comes, it stays.
    onSuccess: (_, sent) => {
      // The next one may stand there already.
      if (store.get().name.trim() === sent.name) clear();
    },
  });
  // It stays while the next one is being made.
  const [made, setMade] = useState<Awaited<ReturnType<typeof makeApiKey>>>();
  // A name of nothing but spaces counts as empty, in line with the trimming on submit.
  const canMake = name.trim() !== '';
  return (
    <section tabIndex={-1} className={panel.panel} aria-labelledby="api-keys">
      <header className={panel.head}>
        <h2 id="api-keys" className={style.heading}>
          <KeyRound />
          {translate('API keys')}
        </h2>
      </header>
      <p className={style.lead}>
        {translate(
          'A key lets a script or another tool use Halvo Varno’s API as the person who made it, with that person’s role: conversations, tickets, files and search. Never settings, the team, billing or other keys.',
        )}
      </p>
      {made && (
        <div className={style.made}>
          <SecretOnceBox label={translate('API key “{name}”', { name: made.key.name })} secret={made.secret}>
            {translate('Send it as')} <code dir="ltr">{inEnglish('Authorization: Bearer …')}</code>.
          </SecretOnceBox>
        </div>
      )}
      {!keys && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {keys && keys.length > 0 && (
        <ul className={panel.rows}>
          {keys.map((key) => (
            <KeyRow key={key.id} apiKey={key} />
          ))}
        </ul>
      )}
      <form
        className={style.part}
        aria-labelledby="make-api-key"
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // Checked here as well as on the button, so that a second submit does nothing while a
          // key is being made, however it was set off.
          if (canMake && !making.isPending) {
            // A callback given to `mutate` is skipped if the component has unmounted by the time
            // of the answer, which suits `setMade`, as there is no box left to fill. The
            // `onSuccess` given to `useMutation` runs all the same, and before this one, so the
            // stored form is still cleared. The whole answer is kept, since the box needs the
            // key's name as well as its secret.
            making.mutate({ name: name.trim(), access }, { onSuccess: setMade });
          }
        }}
      >
        <h3 id="make-api-key">{translate('Make an API key')}</h3>
        <ErrorNotice error={making.error} />
        <TextField
          label={translate('Name')}
          hint={translate('What will use it, so you know which to revoke later.')}
          placeholder={translate('Monthly report script')}
          dir="auto"
          autoComplete="off"
          maxLength={APP_LIMITS.keyName}
          value={name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <RadioChoices
          legend={translate('It may')}
          name="api-key-access"
          value={access}
          onChange={(chosen) => change({ access: chosen })}
          options={[
            { value: 'read', label: translate('Read only: see conversations, tickets and files') },
            {
              value: 'write',
              label: translate('Read and write: also post messages, change tickets and reply to customers'),
            },
          ]}
        />
        <footer>
          <Button type="submit" icon={<Plus />} busy={making.isPending} disabled={!canMake}>
            {translate('Make key')}
          </Button>
        </footer>
      </form>
    </section>
  );
}

/**
 * The row never takes itself out: it is drawn for as long as the list from `useApiKeys` contains
 * the key. The request to revoke goes out only from the dialog, not from the row's button.
 */
function KeyRow({ apiKey }: { apiKey: ApiKey }) {
  const { id, name, access, owner, hint, createdAt, lastUsedAt } = apiKey;
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  const revoking = useAction(
    () => revokeApiKey(id),
    () => {
      // The dialog closes here and not on confirming, so it stays open and busy while the request
      // runs.
      setAsking(false);
      toast(translate('Key revoked'));
    },
  );
  // Shared by both forms of the small text. `name` is the owner's here, not the key's, because the
  // text says whom the key acts as.
  const facts = { name: owner.name, hint, date: formatDateTime(createdAt) };
  return (
    <li className={style.key}>
      <div>
        <b dir="auto">{name}</b>{' '}
        {access === 'write' ? (
          <Badge tone="warn">{translate('Read and write')}</Badge>
        ) : (
          <Badge tone="sky">{translate('Read only')}</Badge>
        )}
        <small>
          {lastUsedAt ? (
            <UsedKey facts={facts} at={lastUsedAt} />
          ) : (
            factsText(facts, translate('not used yet'))
          )}
        </small>
      </div>
      <Button variant="ghost" size="sm" onClick={() => setAsking(true)}>
        {translate('Revoke')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        title={translate('Revoke “{name}”?', { name })}
        text={translate('Anything using it stops working at once.')}
        confirmLabel={translate('Revoke')}
        danger
        busy={revoking.isPending}
        onConfirm={() => revoking.mutate()}
        onCancel={() => setAsking(false)}
      />
    </li>
  );
}

type Facts = { name: string; hint: string; date: string };

/**
 * For the owner Ana, the hint "k3f9" and a key without any use, the English text reads "Acts as
 * Ana · ends …k3f9 · made … · not used yet", with the date after "made". `last` has to arrive
 * translated.
 */
const factsText = (facts: Facts, last: string): string =>
  translate('Acts as {name} · ends …{hint} · made {date} · {last}', { ...facts, last });

/**
 * A component of its own because `useAgoText` is a hook: the row could not call it only for keys
 * that have a time of last use, as hooks must run in the same order on each render.
 */
const UsedKey = ({ facts, at }: { facts: Facts; at: string }) =>
  factsText(facts, translate('last used {when}', { when: useAgoText(at) }));
