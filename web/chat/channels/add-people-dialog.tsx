/*
 * Lets somebody tick people who are not yet in a conversation and adds them together, or invites a
 * guest by email to a channel. The dialog holds the ticks, the typed text and the choice about
 * earlier messages, and hands them down to the list and the offer. One text field serves both
 * ways: it narrows the list, and once it holds a guest's address it brings up the offer. Adding
 * closes the dialog, while a sent invitation replaces its content with the outcome.
 */
import { useMutation } from '@tanstack/react-query';
import { Mail } from 'lucide-react';
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { SentInvitation } from '#shared/records/guests.ts';
import type { Person } from '#shared/records/people.ts';
import type { MemberHistory } from '#shared/vocabulary/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useCan, useIsGuest } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { isGuestEmail } from '#web/guests/public/guest-email.ts';
import { inviteGuest } from '#web/guests/public/queries.ts';
import style from './dialogs.module.css';
import { FindSomeone, isCalled } from './find-someone.tsx';
import { PersonChoice } from './person-choice.tsx';
import { addMembers } from './queries.ts';
import { TickAll } from './tick-all.tsx';

/** What the server takes at once. */
const BATCH = 200;
/** Fewer people are found without a search. */
const SEARCH_AFTER = 8;

type AddPeopleDialogProps = { conversation: Conversation; onClose: () => void };

export function AddPeopleDialog({ conversation, onClose }: AddPeopleDialogProps) {
  const toast = useToast();
  const people = usePeople();
  // Ids of all that are ticked, including those the present search hides. The count and the button
  // go by this list, not by what is shown.
  const [ticked, setTicked] = useState<readonly string[]>([]);
  // Goes along with both adding and inviting, even while the choice itself is not shown. The
  // default is the narrower one.
  const [history, setHistory] = useState<MemberHistory>('from_now');

  const members = new Set(conversation.members.map(({ membershipId }) => membershipId));
  // Stays undefined until the people have loaded. The list below needs this to tell loading or an
  // error from an empty list, which means that everyone is in already.
  const candidates = people.data?.filter(({ membershipId }) => !members.has(membershipId));
  const [typed, setTyped] = useState('');
  // Invites to this one conversation and leaves the ticked people alone. The address is trimmed
  // here and in the offer, so the person sees the one that is sent.
  const inviting = useMutation({
    mutationFn: () => inviteGuest({ email: typed.trim(), channelIds: [conversation.id], history }),
  });
  // Guests can be invited to a channel that is not archived, and not by someone who is a guest.
  // useIsGuest stands first because it is a hook: behind one of the other conditions it would be
  // skipped in some renders, which React does not allow.
  const mayHaveGuests = !useIsGuest() && conversation.kind === 'channel' && !conversation.archived;
  const isAddress = mayHaveGuests && isGuestEmail(typed);
  // Does not decide whether the offer appears, only whether it holds a button or a hint about whom
  // to ask.
  const canInvite = useCan()('varno.manage');
  // A ticked guest brings up the choice about earlier messages even in a channel that is not
  // private. Without a guest, a public channel shows only the hint that the team can read them
  // anyway.
  const hasGuest = candidates?.some(({ guest, membershipId }) => guest && ticked.includes(membershipId));
  const n = ticked.length;
  // Closes only when every batch went through. After a failure the dialog stays open with the
  // error and the ticks.
  const adding = useMutation({
    mutationFn: () => addInBatches(conversation.id, ticked, history),
    onSuccess: () => {
      toast(n === 1 ? translate('Added') : translate('{n} people added', { n }));
      onClose();
    },
  });
  const title = translate('Add people to {name}', { name: conversationTitle(conversation) });
  // Must stay below all hooks of this component, since a return above one of them would change how
  // many run.
  if (inviting.data) return <InvitationSent title={title} invitation={inviting.data} onClose={onClose} />;
  return (
    <Drawer
      open
      onClose={onClose}
      title={title}
      footer={
        <>
          <Button disabled={n === 0} busy={adding.isPending} onClick={() => adding.mutate()}>
            {n > 1 ? translate('Add {n} people', { n }) : translate('Add')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={adding.error} />
      <fieldset className={fields.field}>
        <legend className={fields.counted}>
          {translate('People')}
          <span role="status">{translate('{n} selected', { n })}</span>
        </legend>
        {((candidates?.length ?? 0) > SEARCH_AFTER || mayHaveGuests) && (
          <FindSomeone
            typed={typed}
            placeholder={
              mayHaveGuests
                ? translate('Find someone, or type an email address to invite a guest')
                : undefined
            }
            onType={(text) => {
              setTyped(text);
              // Drops the error of an earlier invitation, which would otherwise stand beside a
              // different address.
              inviting.reset();
            }}
            onTakeFirst={() => {
              // Takes the first match in the order of the whole list, by the same test as the list
              // below, so it is the person shown on top.
              const first = candidates?.find((person) => isCalled(person, typed));
              if (!first) return;
              // Taking out the id before appending it keeps it from being there twice. Unlike a
              // click in the list, this never unticks: with a and b ticked, taking a gives b, a.
              setTicked([...ticked.filter((id) => id !== first.membershipId), first.membershipId]);
              // Emptying the search shows the whole list again, ready for the next name.
              setTyped('');
            }}
          />
        )}
        {isAddress && (
          <GuestOffer
            email={typed.trim()}
            canInvite={canInvite}
            busy={inviting.isPending}
            error={inviting.error}
            onInvite={() => inviting.mutate()}
          />
        )}
        {candidates ? (
          <Candidates {...{ candidates, typed, ticked }} isQuiet={isAddress} onTick={setTicked} />
        ) : people.error ? (
          <ErrorNotice error={people.error} />
        ) : (
          <Loading />
        )}
      </fieldset>
      {conversation.private || hasGuest || (isAddress && canInvite) ? (
        <RadioChoices
          legend={translate('Earlier messages')}
          name="history"
          value={history}
          onChange={setHistory}
          options={[
            { value: 'from_now', label: translate('Only from now on') },
            { value: 'all', label: translate('Earlier messages too') },
          ]}
        />
      ) : (
        <p className={fields.hint}>
          {translate('Everyone on the team can read this channel’s earlier messages.')}
        </p>
      )}
    </Drawer>
  );
}

/**
 * Sends one batch after the other: 450 people go as 200, 200 and 50. If one fails, the rest is not
 * sent, and the batches before it have already gone through. An empty list would still send one
 * request, which the disabled button prevents.
 */
async function addInBatches(id: string, people: readonly string[], history: MemberHistory): Promise<void> {
  await addMembers(id, people.slice(0, BATCH), history);
  if (people.length > BATCH) await addInBatches(id, people.slice(BATCH), history);
}

type InvitationSentProps = { title: string; invitation: SentInvitation; onClose: () => void };

/**
 * An invitation that came back with a note shows the note as a warning in place of the usual text,
 * so the person is not told that all went as planned.
 */
function InvitationSent({ title, invitation: { email, note }, onClose }: InvitationSentProps) {
  return (
    <Drawer
      open
      onClose={onClose}
      title={title}
      footer={<Button onClick={onClose}>{translate('Done|button')}</Button>}
    >
      <Notice kind={note ? 'warn' : 'info'}>
        {note
          ? translateSaid(note)
          : translate(
              'Invitation sent to {email}. They open the email, sign in or create a Halvo Account with that same address, and join this channel.',
              { email },
            )}
      </Notice>
    </Drawer>
  );
}

type GuestOfferProps = {
  email: string;
  canInvite: boolean;
  busy: boolean;
  error: unknown;
  onInvite: () => void;
};

/** An address that was typed where one looks for people. */
function GuestOffer({ email, canInvite, busy, error, onInvite }: GuestOfferProps) {
  // The address was understood, but this person may not invite. The hint says who can, where
  // otherwise the button would be.
  if (!canInvite) {
    return (
      <p className={fields.hint}>
        {translate(
          'Only an Owner or Administrator can invite someone from outside. Ask an Owner or Administrator.',
        )}
      </p>
    );
  }
  return (
    <div className={style.offer}>
      <Button variant="secondary" icon={<Mail />} busy={busy} onClick={onInvite}>
        {translate('Invite {email} as a guest to this channel', { email })}
      </Button>
      <p className={fields.hint}>{translate('A guest sees this channel only.')}</p>
      <ErrorNotice error={error} />
    </div>
  );
}

type CandidatesProps = {
  candidates: readonly Person[];
  typed: string;
  /** What was typed is no name, so nobody has to be told that none is called that. */
  isQuiet: boolean;
  ticked: readonly string[];
  onTick: (ticked: readonly string[]) => void;
};

/**
 * Gets the ticks from the dialog and hands back a whole new list at each change, so ticks outlast
 * a search that hides them.
 */
function Candidates({ candidates, typed, isQuiet, ticked, onTick }: CandidatesProps) {
  const found = candidates.filter((person) => isCalled(person, typed));
  // Asks about all candidates, not those found: a search without a match must not claim that
  // everyone is in already.
  if (candidates.length === 0) return <p>{translate('Everyone on the team is in it already.')}</p>;
  return (
    <>
      <TickAll
        // Guests are only ever added one by one.
        shown={found.filter(({ guest }) => !guest).map(({ membershipId }) => membershipId)}
        isSearching={typed.trim() !== ''}
        ticked={ticked}
        onTick={onTick}
      />
      <div className={classes(controls.choices, style.people)}>
        {found.map((person) => {
          const { membershipId } = person;
          const isTicked = ticked.includes(membershipId);
          return (
            <PersonChoice
              key={membershipId}
              person={person}
              isTicked={isTicked}
              onToggle={() =>
                onTick(isTicked ? ticked.filter((id) => id !== membershipId) : [...ticked, membershipId])
              }
            />
          );
        })}
      </div>
      {found.length === 0 && !isQuiet && <p className={fields.hint}>{translate('No one called that.')}</p>}
    </>
  );
}
