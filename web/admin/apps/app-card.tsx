/*
 * Shows one connected app with its webhooks, events and commands, and lets someone renew its
 * signing secret or remove it. The footer buttons only open a dialog, and the request goes out
 * when that is confirmed. A secret is shown when the parent hands one over for an app just added,
 * or after a renewal in this card, which takes precedence. The card stays until its parent no
 * longer passes the app.
 */
import { useId, useState } from 'react';
import type { IntegrationApp } from '#shared/records/apps.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { SecretOnceBox } from '../secret-once-box.tsx';
import { AppCommands } from './app-commands.tsx';
import style from './apps.module.css';
import { IncomingWebhooks } from './incoming-webhooks.tsx';
import { OutgoingEvents } from './outgoing-events.tsx';
import { makeSigningSecret, removeApp } from './queries.ts';

/** `firstSecret`: it was added just now on this page. */
export function AppCard({ app, firstSecret }: { app: IntegrationApp; firstSecret: string }) {
  const { id, name, description, createdBy, createdAt } = app;
  const nameId = useId();
  const toast = useToast();
  // One value for both dialogs, so they can never be open together; null means neither.
  const [asks, setAsks] = useState<'secret' | 'removal' | null>(null);
  // Undefined until a renewal has either brought a secret or failed without a clear refusal.
  const [renewed, setRenewed] = useState<string>();
  const renewing = useAction(
    () =>
      makeSigningSecret(id).catch((error: unknown) => {
        // There may be another one by now, which nobody has seen: the one that is shown may not work any more.
        if (!wasRefused(error)) setRenewed('');
        // Thrown again so that the action still counts as failed. If the error ended here, the
        // success callback would get undefined and break on taking `signingSecret` from it.
        throw error;
      }),
    ({ signingSecret }) => {
      setRenewed(signingSecret);
      // Closed only after success, so a failed renewal leaves the dialog open to try again or
      // cancel.
      setAsks(null);
    },
  );
  const removing = useAction(
    () => removeApp(id),
    () => {
      setAsks(null);
      toast(translate('{name} removed', { name }));
    },
  );
  // `??` and not `||`, because whatever a renewal has set must win, even a falsy value, which then
  // hides the box. With "A" handed in, "A" is shown at first, and "B" once a renewal has brought
  // "B".
  const secret = renewed ?? firstSecret;
  const date = formatDateTime(createdAt);
  // Without a `createdBy` the text has a form of its own, as a sentence with a gap for the name
  // could not be translated well.
  const added = createdBy
    ? translate('Added by {name} on {date}', { name: createdBy, date })
    : translate('Added on {date}', { date });
  return (
    <article className={style.app} aria-labelledby={nameId}>
      <header>
        <h3 id={nameId} dir="auto">
          {name}
        </h3>
        <p>
          {description && <bdi>{description}</bdi>}
          {description && ' · '}
          {added}
        </p>
      </header>
      {secret && (
        <SecretOnceBox label={translate('Signing secret')} secret={secret}>
          {translate(
            'The app uses it to check that requests really come from Halvo Varno (the X-Halvo-Signature header).',
          )}
        </SecretOnceBox>
      )}
      <IncomingWebhooks app={app} />
      <OutgoingEvents app={app} />
      <AppCommands app={app} />
      <footer>
        <Button variant="ghost" size="sm" onClick={() => setAsks('secret')}>
          {translate('New signing secret')}
        </Button>
        <Button variant="ghost" size="sm" onClick={() => setAsks('removal')}>
          {translate('Remove app')}
        </Button>
      </footer>
      <ConfirmDialog
        open={asks === 'secret'}
        title={translate('Make a new signing secret?')}
        text={translate('The old one stops working at once: put the new one in {name} straight away.', {
          name,
        })}
        confirmLabel={translate('Make a new one')}
        busy={renewing.isPending}
        onConfirm={() => renewing.mutate()}
        onCancel={() => setAsks(null)}
      />
      <ConfirmDialog
        open={asks === 'removal'}
        title={translate('Remove {name}?', { name })}
        text={translate(
          'Its webhooks and commands stop at once and events waiting for it are dropped. Messages it posted stay.',
        )}
        confirmLabel={translate('Remove')}
        danger
        busy={removing.isPending}
        onConfirm={() => removing.mutate()}
        onCancel={() => setAsks(null)}
      />
    </article>
  );
}
