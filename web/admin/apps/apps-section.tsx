/*
 * Lists the connected apps and offers a form for another. After adding one, the form passes its id
 * and signing secret up to the section, which keeps them and gives the secret to the card with
 * that id once the list contains it. Until the list is there, an error or a skeleton stands in its
 * place, while the form can be used from the start. The draft lives in an unsent-form store, apart
 * from the section's state.
 */
import { useMutation } from '@tanstack/react-query';
import { Blocks } from 'lucide-react';
import { useState } from 'react';
import { APP_LIMITS } from '#shared/vocabulary/apps.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { AppCard } from './app-card.tsx';
import style from './apps.module.css';
import { addApp, useApps } from './queries.ts';

/** Other tools that the team has connected, and a new one. */
export function AppsSection() {
  const { data: apps, error } = useApps();
  // Remembers only the app added last: adding another replaces it, and the earlier card gets no
  // secret from here any more. It is held in the section because the answer with the secret may
  // arrive before the new app's card exists.
  const [added, setAdded] = useState({ id: '', secret: '' });
  return (
    <section tabIndex={-1} className={panel.panel} aria-labelledby="apps">
      <header className={panel.head}>
        <h2 id="apps" className={style.heading}>
          <Blocks />
          {translate('Apps')}
        </h2>
      </header>
      <p className={style.lead}>
        {translate(
          'An app is another tool connected to Halvo Varno: Zapier, Make, n8n, your website or your own code. It can post into a channel (an incoming webhook), hear about new messages and tickets (outgoing webhooks), and answer “/” commands of its own.',
        )}
      </p>
      {!apps && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {apps?.map((app) => (
        <AppCard key={app.id} app={app} firstSecret={added.id === app.id ? added.secret : ''} />
      ))}
      <AddApp onAdded={(id, secret) => setAdded({ id, secret })} />
    </section>
  );
}

const NEW_APP = { name: '', description: '' };

function AddApp({ onAdded }: { onAdded: (id: string, secret: string) => void }) {
  const { form, change, clear, store, wasWritten, sendOnce } = useUnsentForm('new-app', NEW_APP);
  const adding = useMutation({
    // Trimming happens here and not on submit, so that `sent` below is still the form object
    // itself. A description left empty goes out as null.
    mutationFn: ({ name, description }: typeof form) =>
      sendOnce({ name: name.trim(), description: description.trim() || null }, addApp),
    // Given to `useMutation` and not to `mutate`, so the draft is cleared even if the form has
    // unmounted before the answer comes.
    onSuccess: ({ app, signingSecret }, sent) => {
      onAdded(app.id, signingSecret);
      // The next one may stand there already.
      if (store.get() === sent) clear();
    },
  });
  // Only the name is required, and spaces alone do not count.
  const canAdd = form.name.trim() !== '';
  return (
    <form
      className={style.part}
      aria-labelledby="add-app"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        // Passes `form` uncopied, which the comparison in `onSuccess` relies on. A second submit
        // while the first is under way is ignored, so pressing twice does not add two apps.
        if (canAdd && !adding.isPending) adding.mutate(form);
      }}
    >
      <h3 id="add-app">{translate('Add an app')}</h3>
      <ErrorNotice error={adding.error} />
      {wasWritten && <BegunEarlier onAfresh={clear} />}
      <TextField
        label={translate('Name')}
        hint={translate('Shown on every message the app posts.')}
        placeholder={translate('Zapier')}
        dir="auto"
        autoComplete="off"
        maxLength={APP_LIMITS.name}
        value={form.name}
        onChange={({ target }) => change({ name: target.value })}
      />
      <TextField
        label={translate('What it does')}
        optional
        placeholder={translate('Posts new website enquiries in #sales')}
        dir="auto"
        autoComplete="off"
        maxLength={APP_LIMITS.description}
        value={form.description}
        onChange={({ target }) => change({ description: target.value })}
      />
      <footer>
        <Button type="submit" busy={adding.isPending} disabled={!canAdd}>
          {translate('Add app')}
        </Button>
      </footer>
    </form>
  );
}
