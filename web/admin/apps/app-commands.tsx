/*
 * Lists the "/" commands of one app, adds new ones and removes them. The draft sits in an
 * unsent-form store named after the app's id, so the cards of several apps on one page do not
 * share it. On submit the form goes to the mutation exactly as it stands and is tidied only on its
 * way to the server, which lets the success handler tell by identity whether it has been changed
 * since.
 */
import { useMutation } from '@tanstack/react-query';
import type { AppCommand, IntegrationApp } from '#shared/records/apps.ts';
import { APP_LIMITS } from '#shared/vocabulary/apps.ts';
import { inEnglish } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './apps.module.css';
import { addCommand, removeCommand } from './queries.ts';

/**
 * All of them are strings, as the text fields need; an unused `usageHint` turns into null only
 * when it is sent.
 */
const NEW_COMMAND = { name: '', description: '', usageHint: '', url: '' };

/** What people run in chat by typing "/", and the app answers. */
export function AppCommands({ app: { id, commands } }: { app: IntegrationApp }) {
  const { form, change, clear, store, wasWritten, sendOnce } = useUnsentForm(
    `app-command.${id}`,
    NEW_COMMAND,
  );
  const adding = useMutation({
    // The name goes out without its slash, which the row puts in front again: " /lead " is sent as
    // "lead". Trimming comes first, since the pattern matches a slash only at the very start and a
    // space before it would keep it there. A hint of nothing but spaces becomes null.
    mutationFn: ({ name, description, usageHint, url }: typeof form) =>
      sendOnce(
        {
          name: name.trim().replace(/^\//, ''),
          description: description.trim(),
          usageHint: usageHint.trim() || null,
          url: url.trim(),
        },
        (command) => addCommand(id, command),
      ),
    onSuccess: (_, sent) => {
      // `sent` is the object that was given to `mutate`. If the store still holds that same
      // object, nothing has been typed since and the form can be cleared. Otherwise it holds the
      // beginnings of the next command, which must stay.
      if (store.get() === sent) clear();
    },
  });
  // `usageHint` is left out, as it is optional. The other three need more than spaces.
  const canAdd = [form.name, form.description, form.url].every((words) => words.trim() !== '');
  // Starts open if there are commands to see or a draft from earlier, which would go unnoticed in
  // a closed fold.
  return (
    <Fold title={translate('“/” commands')} startsOpen={commands.length > 0 || wasWritten}>
      {commands.length > 0 && (
        <ul className={style.rows}>
          {commands.map((command) => (
            <CommandRow key={command.id} appId={id} command={command} />
          ))}
        </ul>
      )}
      <form
        className={style.fields}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          // Passes `form` itself: with a trimmed copy here, the comparison in `onSuccess` would
          // never match and the form would stay filled after each success.
          if (canAdd && !adding.isPending) adding.mutate(form);
        }}
      >
        <ErrorNotice error={adding.error} />
        {wasWritten && <BegunEarlier onAfresh={clear} />}
        <div className={panel.two}>
          <TextField
            label={translate('Command')}
            placeholder={translate('lead')}
            dir="ltr"
            autoComplete="off"
            autoCapitalize="none"
            spellCheck={false}
            value={form.name}
            onChange={({ target }) => change({ name: target.value })}
          />
          <TextField
            label={translate('What it does')}
            placeholder={translate('Look up a lead')}
            dir="auto"
            autoComplete="off"
            maxLength={APP_LIMITS.commandDescription}
            value={form.description}
            onChange={({ target }) => change({ description: target.value })}
          />
        </div>
        <div className={panel.two}>
          <TextField
            label={translate('What to type after it')}
            optional
            placeholder={translate('name or email')}
            dir="auto"
            autoComplete="off"
            maxLength={APP_LIMITS.commandUsageHint}
            value={form.usageHint}
            onChange={({ target }) => change({ usageHint: target.value })}
          />
          <TextField
            label={translate('Send it to')}
            inputMode="url"
            dir="ltr"
            autoComplete="off"
            placeholder={inEnglish('https://example.com/halvo-varno/lead')}
            value={form.url}
            onChange={({ target }) => change({ url: target.value })}
          />
        </div>
        <footer>
          <Button type="submit" variant="secondary" busy={adding.isPending} disabled={!canAdd}>
            {translate('Add command')}
          </Button>
        </footer>
      </form>
    </Fold>
  );
}

function CommandRow({ appId, command }: { appId: string; command: AppCommand }) {
  const { id, name, description, usageHint, url } = command;
  // Each row has its own action, so only the button that was pressed shows as busy. Removal starts
  // at once, without a dialog.
  const removing = useAction(() => removeCommand(appId, id));
  return (
    <li>
      <div>
        <b dir="ltr">/{name}</b> {usageHint && <span className={text.muted}>{usageHint}</span>}
        <small>{translate('{description} · sent to {url}', { description, url })}</small>
      </div>
      <Button variant="ghost" size="sm" busy={removing.isPending} onClick={() => removing.mutate()}>
        {translate('Remove')}
      </Button>
    </li>
  );
}
