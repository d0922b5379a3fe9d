/*
 * Lets a person choose who sees the tickets of one mailbox, either one already in use or one being
 * approved. The starting choice comes from startOf; ticks made here are laid over it as
 * differences, and each render works out the list anew from both. Whoever brought the mailbox
 * cannot be ticked or unticked and, outside approval, is added back just before sending. One
 * mutation then hands the same kind of body to approveMailbox or saveAccess, and success closes
 * the sheet.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { MailboxAccessChange } from '#shared/rules/mailboxes.ts';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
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
  const toast = useToast();
  const { me } = useMe();
  const ownId = me.membership?.id ?? '';
  const { data: people = [] } = usePeople();
  // Only what is changed here is chosen: whoever a colleague takes out meanwhile does not come back.
  const saved = startOf(mailbox, approving, ownId);
  // Taken from the first render alone: unlike the list of people, this choice does not follow a
  // later change of the mailbox.
  const [access, setAccess] = useState(saved.access);
  // One entry for each person whose tick was moved here, true for put in and false for taken out.
  // Whoever has no entry follows the saved list.
  const [ticks, setTicks] = useState<Readonly<Record<string, boolean>>>({});
  // With a and b saved, and ticks of b false and c true, this gives a and c. If a is then taken
  // out elsewhere and the mailbox arrives anew, only c is left. The Set keeps someone who is both
  // saved and ticked from standing there twice.
  const membershipIds = [...new Set([...saved.membershipIds, ...Object.keys(ticks)])].filter(
    (one) => ticks[one] ?? true,
  );
  // The argument is the whole new list, so the difference is worked out here: going from a, b to
  // a, c stores b false and c true, and nothing for a. Storing all of it would pin a, who would
  // then come back after a colleague's removal.
  const tick = (next: readonly string[]) => {
    const changed = [...membershipIds, ...next].filter(
      (one) => next.includes(one) !== membershipIds.includes(one),
    );
    setTicks({ ...ticks, ...Object.fromEntries(changed.map((one) => [one, next.includes(one)])) });
  };
  // Whoever brought the mailbox sees it in any case, and guests never see tickets.
  const brought = people.find(({ membershipId }) => membershipId === approval?.requestedBy?.membershipId);
  const choices = people
    .filter(({ guest, membershipId }) => !guest && membershipId !== brought?.membershipId)
    .map(({ membershipId, name }) => ({
      membershipId,
      name: membershipId === ownId ? translate('{name} (you)', { name }) : name,
    }));
  // As it was asked for, a mailbox is approved without this sheet.
  const seers = brought && !approving ? [...membershipIds, brought.membershipId] : membershipIds;
  // The team needs no names, but a chosen list needs at least one. Outside approval whoever
  // brought the mailbox counts too, so no tick is needed beside them.
  const isWhole = access === 'team' || seers.length > 0;
  const saving = useMutation({
    mutationFn: () => {
      // Ticks outlast a switch to the team while the sheet is open, but they are not sent with it:
      // the list is then empty.
      const body = { access, membershipIds: access === 'chosen' ? seers : [] };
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
    <FormSheet
      title={approving ? translate('Approve {name}', { name }) : translate('Who sees {name}', { name })}
      verb={approving ? translate('Approve') : translate('Save')}
      isWhole={isWhole}
      sending={saving}
      onClose={onClose}
    >
      <RadioChoices
        legend={translate('Who sees its tickets')}
        name="mailbox-access"
        value={access}
        onChange={setAccess}
        options={[
          {
            value: 'team',
            label: translate('Everyone on the team'),
            text: translate('Every ticket from {address} is in everyone’s inbox.', { address }),
          },
          {
            value: 'chosen',
            label: translate('Only people I choose'),
            text: translate(
              'For a personal inbox, or one for the directors or seniors. Nobody else sees these tickets, Administrators included.',
            ),
          },
        ]}
      />
      {access === 'chosen' && (
        <>
          <PeopleTicks legend={translate('Who')} people={choices} ticked={membershipIds} onChange={tick} />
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
          <p className={style.hint}>{translate('Tickets given to someone not chosen go back to nobody.')}</p>
        </>
      )}
    </FormSheet>
  );
}

function startOf(
  { approval, access, people }: Mailbox,
  approving: boolean,
  ownId: string,
): MailboxAccessChange {
  // Approval starts from the requested people as they are. Unlike below, the requester is not
  // filtered out, and seers adds nobody in this case.
  if (approving && approval) {
    return { access: approval.requestedAccess, membershipIds: approval.requestedPeople };
  }
  // Where the mailbox has no list of people, one's own id is the start. The requester is taken out
  // because seers puts them back; left in, they would be sent twice.
  const brought = approval?.requestedBy?.membershipId;
  return { access, membershipIds: (people ?? [ownId]).filter((id) => id !== brought) };
}
