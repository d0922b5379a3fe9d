import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { MailboxAccessChange } from '#shared/rules/mailboxes.ts';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { Choice } from '../connecting/new-mailbox-access.tsx';
import { approveMailbox, saveAccess } from '../queries.ts';
import style from './settings.module.css';

type MailboxAccessDialogProps = {
  mailbox: Mailbox;
  /** It waits, and is approved with what is chosen here. */
  approving?: boolean;
  onClose: () => void;
};

/** Who sees a mailbox's tickets. */
export function MailboxAccessDialog({ mailbox, approving = false, onClose }: MailboxAccessDialogProps) {
  const { id, name, address, approval } = mailbox;
  const formId = useId();
  const toast = useToast();
  const { me } = useMe();
  const ownId = me.membership?.id ?? '';
  const { data: people = [] } = usePeople();
  const [chosen, setChosen] = useState<MailboxAccessChange>(() => startOf(mailbox, approving, ownId));
  const { access, membershipIds } = chosen;
  // Whoever brought the mailbox sees it in any case, and guests never see tickets.
  const brought = approval?.requestedBy;
  const choices = people
    .filter(({ guest, membershipId }) => !guest && membershipId !== brought?.membershipId)
    .map(({ membershipId, name }) => ({
      membershipId,
      name: membershipId === ownId ? translate('{name} (you)', { name }) : name,
    }));
  const isWhole = access === 'team' || membershipIds.length > 0;
  const saving = useMutation({
    mutationFn: () => {
      const body = { access, membershipIds: access === 'chosen' ? membershipIds : [] };
      return approving ? approveMailbox(id, body) : saveAccess(id, body);
    },
    onSuccess: () => {
      if (approving) toast(translate('{name} is approved', { name }));
      else if (access === 'team') toast(translate('Everyone sees {name}', { name }));
      else toast(translate('Only the people chosen see {name}', { name }));
      onClose();
    },
  });
  return (
    <Drawer
      open
      title={approving ? translate('Approve {name}', { name }) : translate('Who sees {name}', { name })}
      onClose={onClose}
      footer={
        <>
          <Button type="submit" form={formId} busy={saving.isPending} disabled={!isWhole}>
            {approving ? translate('Approve') : translate('Save')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className={style.form}
        onSubmit={(event) => {
          event.preventDefault();
          if (isWhole && !saving.isPending) saving.mutate();
        }}
      >
        <ErrorNotice error={saving.error} />
        <RadioChoices
          legend={translate('Who sees its tickets')}
          name="mailbox-access"
          value={access}
          onChange={(next) => setChosen({ ...chosen, access: next })}
          options={[
            {
              value: 'team',
              label: (
                <Choice
                  title={translate('Everyone on the team')}
                  text={translate('Every ticket from {address} is in everyone’s inbox.', { address })}
                />
              ),
            },
            {
              value: 'chosen',
              label: (
                <Choice
                  title={translate('Only people I choose')}
                  text={translate(
                    'For a personal inbox, or one for the directors or seniors. Nobody else sees these tickets, Administrators included.',
                  )}
                />
              ),
            },
          ]}
        />
        {access === 'chosen' && (
          <>
            <PeopleTicks
              legend={translate('Who')}
              people={choices}
              ticked={membershipIds}
              onChange={(next) => setChosen({ access, membershipIds: next })}
            />
            {brought && (
              <p className={style.hint}>
                {translate('{name} added this mailbox and always sees it.', { name: brought.name })}
              </p>
            )}
            {brought?.membershipId !== ownId && !membershipIds.includes(ownId) && (
              <Notice kind="warn">
                {translate(
                  'You are not in the list, so you will no longer see this mailbox’s tickets. You can still change who sees it here.',
                )}
              </Notice>
            )}
            <p className={style.hint}>
              {translate('Tickets given to someone not chosen go back to nobody.')}
            </p>
          </>
        )}
      </form>
    </Drawer>
  );
}

function startOf(
  { approval, access, people }: Mailbox,
  approving: boolean,
  ownId: string,
): MailboxAccessChange {
  if (approving && approval) {
    return { access: approval.requestedAccess, membershipIds: approval.requestedPeople };
  }
  const brought = approval?.requestedBy?.membershipId;
  return { access, membershipIds: (people ?? [ownId]).filter((id) => id !== brought) };
}
