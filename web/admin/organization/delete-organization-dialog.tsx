/*
 * Asks for the organization's name to be typed before it is deleted, and then takes the person out
 * of it. The typed text enables the button through isMatch and is also what the server gets as
 * confirmation. After the server has agreed, the steps run in a fixed order inside one mutation:
 * message, cache, navigation, account. If the request fails none of them runs, and the dialog
 * stays open with the typed name and the error.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { useNavigate } from 'react-router';
import { ERASED_AFTER_DAYS, isSameName, ORGANIZATION_LIMITS } from '#shared/vocabulary/organizations.ts';
import { useMe } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import dialogs from '#web/foundation/ui/dialogs.module.css';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { ReauthNotice } from '../reauth-notice.tsx';
import style from './organization.module.css';
import { deleteOrganization } from './queries.ts';

export function DeleteOrganizationDialog({ name, onClose }: { name: string; onClose: () => void }) {
  const { refresh } = useMe();
  const navigate = useNavigate();
  const toast = useToast();
  const titleId = useId();
  const [typed, setTyped] = useState('');
  const deleting = useMutation({
    mutationFn: async () => {
      // Everything below relies on this having succeeded: a rejection leaves the cache and the
      // page untouched. What was typed is sent, not the name from the props, so the server can
      // compare it for itself.
      await deleteOrganization(typed);
      toast(translate('{name} was deleted', { name }));
      // Nothing that was read there is to be seen any more, also while the person is asked for another organization.
      appQueryCache.clear();
      // Replaces the history entry, so that Back does not lead to the settings page of an
      // organization that is gone.
      await navigate('/app', { replace: true });
      // The organization is deleted by now. A failed refresh is swallowed because it would
      // otherwise turn the whole mutation into an error and make the deletion look as if it had
      // failed.
      await refresh().catch(() => {});
    },
  });
  // Worked out again at each render, so the button follows every keystroke, and also a name that
  // changes while the dialog is open.
  const isMatch = isSameName(typed, name);
  return (
    <Modal
      open
      labelledBy={titleId}
      className={dialogs.confirm}
      onDismiss={() => !deleting.isPending && onClose()}
    >
      <h2 id={titleId}>{translate('Delete {name}?', { name })}</h2>
      <ul className={style.losses}>
        <li>{translate('Everyone loses access now, you included.')}</li>
        <li>
          {translate(
            'Its mailboxes stop receiving mail, and their saved passwords and connections are removed.',
          )}
        </li>
        <li>
          {translate(
            'Its conversations, tickets, email and files are erased {days} days from now. This cannot be undone.',
            { days: ERASED_AFTER_DAYS },
          )}
        </li>
      </ul>
      <form
        noValidate
        className={style.deletion}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // Repeats the conditions of the button, so that they hold however the form is submitted.
          // Pending lasts until the navigation and refresh are over, not just the request, and all
          // that time a second deletion cannot be sent.
          if (isMatch && !deleting.isPending) deleting.mutate();
        }}
      >
        <ReauthNotice
          error={deleting.error}
          why={translate('For safety, please confirm it is you first.')}
          returnTo="/app/organization"
        />
        <TextField
          autoFocus
          dir="auto"
          label={translate('Type “{name}” to confirm', { name })}
          autoComplete="off"
          spellCheck={false}
          maxLength={ORGANIZATION_LIMITS.name}
          value={typed}
          readOnly={deleting.isPending}
          onChange={({ target }) => setTyped(target.value)}
        />
        <div className={dialogs.actions}>
          <Button type="submit" variant="danger-solid" busy={deleting.isPending} disabled={!isMatch}>
            {translate('Delete organization')}
          </Button>
          <Button variant="secondary" disabled={deleting.isPending} onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </div>
      </form>
    </Modal>
  );
}
