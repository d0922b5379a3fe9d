/*
 * Folds two settings into one choice of three: whether pushOff contains 'new_ticket', and
 * newTicketMailboxes, where null stands for all inboxes. Each choice writes back its own
 * combination, and 'some' opens a tick list of the inboxes the person sees.
 */
import { useMailboxes } from '#web/foundation/queries.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { Choices, Tick } from './choices.tsx';
import style from './settings.module.css';
import type { SettingsController } from './use-notification-settings.ts';

export function NewTicketPopupsField({ value: { pushOff, newTicketMailboxes }, change }: SettingsController) {
  // The error is shown only while there is no data, so a failed refetch leaves a loaded list in
  // place without a notice.
  const { data, error, isPending } = useMailboxes();
  // Whoever manages mailboxes also finds those whose tickets they do not see.
  const mailboxes = data?.filter(({ youSee }) => youSee) ?? [];
  const chosen = newTicketMailboxes ?? [];
  const others = pushOff.filter((kind) => kind !== 'new_ticket');
  // Shorter only when the filter removed something: ['mention', 'new_ticket'] leaves one of two,
  // so popups are off.
  const isOff = others.length < pushOff.length;
  // Switching off leaves newTicketMailboxes alone, so going back to 'some' finds the earlier
  // picks. Coming from null, 'some' starts from the visible inboxes.
  const choose = {
    all: () => change({ pushOff: others, newTicketMailboxes: null }),
    some: () =>
      change({
        pushOff: others,
        newTicketMailboxes: newTicketMailboxes ?? mailboxes.map(({ id }) => id),
      }),
    off: () => change({ pushOff: [...others, 'new_ticket'] }),
  };
  // Off is tested first, because a list or null can still be stored beside it. The tick list is
  // therefore drawn only when newTicketMailboxes is not null.
  const choice = isOff ? 'off' : newTicketMailboxes === null ? 'all' : 'some';
  return (
    <div>
      <Choices
        legend={translate('New tickets')}
        name="new-tickets"
        value={choice}
        onChange={(next) => choose[next]()}
        options={[
          {
            value: 'all',
            label: translate('All inboxes I can see'),
            hint: translate('A popup for every new ticket.'),
          },
          {
            value: 'some',
            label: translate('Only these inboxes'),
            hint: translate('For the inboxes you look after.'),
          },
          {
            value: 'off',
            label: translate('Off'),
            hint: translate('No popups for new tickets. Tickets assigned to you still pop up.'),
          },
        ]}
      />
      {choice === 'some' && (
        <div role="group" aria-label={translate('Inboxes')} className={style.inside}>
          {isPending && <SkeletonRows rows={2} />}
          <ErrorNotice error={data ? undefined : error} />
          {mailboxes.map(({ id, name, address }) => (
            <Tick
              key={id}
              label={name}
              hint={address}
              checked={chosen.includes(id)}
              onChange={(isOn) =>
                change({
                  newTicketMailboxes: isOn ? [...chosen, id] : chosen.filter((other) => other !== id),
                })
              }
            />
          ))}
        </div>
      )}
    </div>
  );
}
