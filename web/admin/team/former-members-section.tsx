/*
 * Lists people who left and hands their work to somebody on the team. The section reads the list,
 * remembers whose button was pressed and mounts one dialog for that person. The dialog settles on
 * a successor, posts the handover, reports the counts from the answer and closes itself. A row
 * also offers removal from other apps, once it has come near and if the viewer may remove members.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { FormerMember, TeamMember } from '#shared/records/team.ts';
import { formatDate } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useInSight } from '#web/foundation/ui/use-in-sight.ts';
import { translate } from '#web/foundation/words.ts';
import { hasFreshSignIn } from './fresh-sign-in.ts';
import { PersonRow } from './person-row.tsx';
import { formerQuery, handOverWork } from './queries.ts';
import { RemoveElsewhereButton } from './remove-elsewhere-button.tsx';
import style from './team-page.module.css';

/** People who have left, and what waits for whoever takes their seat. */
export function FormerMembersSection({ members }: { members: readonly TeamMember[] }) {
  const { data: former = [] } = useQuery(formerQuery);
  // Holds the record as it was when the button was pressed; null means no dialog is mounted.
  // Closing therefore also drops the dialog's choice and its last error.
  const [leaving, setLeaving] = useState<FormerMember | null>(null);
  // While the list loads, or when reading it failed, `former` is the empty default, so the section
  // is absent then too. The hooks above must stay above this return.
  if (former.length === 0) return null;
  return (
    <section className={panel.panel} aria-label={translate('Former members')}>
      <header className={panel.head}>
        <h2>{translate('Former members')}</h2>
      </header>
      <p className={style.lead}>
        {translate(
          'People who left. Hand their work (open tickets, mailboxes, channels and read access to their direct messages) to whoever takes their seat. What they wrote keeps their name.',
        )}
      </p>
      <ul className={classes(panel.rows, style.people)}>
        {former.map((one) => (
          <FormerRow key={one.membershipId} former={one} onHandOver={() => setLeaving(one)} />
        ))}
      </ul>
      {leaving && <HandOverDialog former={leaving} members={members} onClose={() => setLeaving(null)} />}
    </section>
  );
}

/**
 * Stands outside the component so that useInSight gets the same object on each render.
 */
const NEAR = { ahead: '400px', once: true };

function FormerRow({ former, onHandOver }: { former: FormerMember; onHandOver: () => void }) {
  const { membershipId, name, leftAt, openTickets, channels, conversations, mailboxes, handedOver } = former;
  const { me } = useMe();
  const canRemove = useCan()('member.remove');
  const row = useRef<HTMLLIElement>(null);
  // Their other apps are asked for one by one, and many may have left.
  const isNear = useInSight(row, NEAR);
  // A count of zero is shown like any other, as '0 open tickets'. Without a date of leaving the
  // first fact falls back to 'left earlier'.
  const facts = [
    leftAt ? translate('left {date}', { date: formatDate(leftAt) }) : translate('left earlier'),
    translate('{n} open tickets', { n: openTickets }),
    translate('{n} channels', { n: channels }),
    translate('{n} conversations', { n: conversations }),
    translate('{n} mailboxes', { n: mailboxes }),
  ];
  // `isFresh` is a function because freshness runs out with time: a value worked out at render
  // could be out of date when it is asked for.
  return (
    <PersonRow
      ref={row}
      avatar={<Avatar name={name} seed={membershipId} size={46} />}
      name={name}
      facts={facts}
      more={
        canRemove &&
        isNear && (
          <RemoveElsewhereButton
            leaver={{ id: membershipId, displayName: name }}
            isFresh={() => hasFreshSignIn(me.session)}
          />
        )
      }
    >
      {handedOver && (
        <Badge tone="good">
          {translate('Handed over to {name} {date}', {
            name: handedOver.to.name,
            date: formatDate(handedOver.at),
          })}
        </Badge>
      )}
      {/* One button all along: it has the focus when its dialog closes. */}
      <Button
        variant={handedOver ? 'ghost' : 'secondary'}
        size="sm"
        aria-label={
          handedOver
            ? translate('Hand over again: {name}', { name })
            : translate('Hand over {name}', { name })
        }
        onClick={onHandOver}
      >
        {handedOver ? translate('Hand over again') : translate('Hand over')}
      </Button>
    </PersonRow>
  );
}

type HandOverDialogProps = { former: FormerMember; members: readonly TeamMember[]; onClose: () => void };

function HandOverDialog({ former, members, onClose }: HandOverDialogProps) {
  const toast = useToast();
  // Guests and read-only members cannot take over work, so they are not offered.
  const candidates = members.filter(({ guest, role }) => !guest && role !== 'read_only');
  // Undefined until somebody is picked. With Ann (1) and Bo (2) as candidates, undefined gives Ann
  // and '2' gives Bo; if Bo then drops out of the list, it is Ann again. The select shows this
  // same successor, so what is seen is what is sent.
  const [chosen, setChosen] = useState<string>();
  // The list may still be on its way, or whoever was chosen may have left meanwhile.
  const successor = candidates.find(({ id }) => id === chosen) ?? candidates[0];
  const handing = useMutation({
    mutationFn: handOverWork,
    // The name is looked up by the id that was sent, since the choice in the select may have
    // changed while the request ran. It is blank if that member is no longer in the list.
    onSuccess: ({ tickets, mailboxes, channels, conversations }, { to }) => {
      const who = members.find(({ id }) => id === to)?.displayName ?? '';
      toast(
        translate(
          'Handed over to {who}: {tickets} tickets, {mailboxes} mailboxes, {channels} channels, {conversations} conversations',
          { who, tickets, mailboxes, channels, conversations },
        ),
      );
      // Closes on success alone: after a failure the dialog stays open with the error and the
      // choice, ready for another try.
      onClose();
    },
  });
  const { membershipId: from, name } = former;
  // With no candidate at all the select is empty and confirming does nothing, as there is no id to
  // send.
  return (
    <ConfirmDialog
      open
      title={translate('Hand over {name}’s work?', { name })}
      text={
        <div className={style.question}>
          <ErrorNotice error={handing.error} />
          <Select
            label={translate('To')}
            hint={translate(
              'They get the open tickets, the same mailboxes, the channels, and can read the direct messages (not write in them).',
            )}
            value={successor?.id}
            onChange={({ target }) => setChosen(target.value)}
          >
            {candidates.map(({ id, displayName }) => (
              <option key={id} value={id}>
                {displayName}
              </option>
            ))}
          </Select>
        </div>
      }
      confirmLabel={translate('Hand over')}
      busy={handing.isPending}
      onConfirm={() => successor && handing.mutate({ from, to: successor.id })}
      onCancel={onClose}
    />
  );
}
