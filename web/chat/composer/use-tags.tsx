/*
 * Keeps the people an unsent message tags in step with its text, and settles what happens to
 * somebody tagged who cannot see the ticket. A pick goes into the store first; then the access
 * data decides whether a remembered choice applies or the dialog has to ask. Taking a tag back
 * changes both the text box and the store. Whom one can pick and which names tag without a pick
 * both come from one list of people, narrowed by the kind of conversation.
 */
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, type RefObject, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Conversation } from '#shared/records/chat.ts';
import type { MentionChoice } from '#shared/vocabulary/chat.ts';
import { untagged } from '#shared/vocabulary/chat-messages.ts';
import { editBox } from '#web/foundation/compose/edit-box.ts';
import type { MentionPerson } from '#web/foundation/compose/mentions.ts';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { MentionAccessDialog } from './mention-access-dialog.tsx';
import { mentionAccessQuery, rememberMentionChoice } from './queries.ts';
import { giveAccess, tagPerson, type UnsentStore, untagPerson } from './unsent-message.ts';

type Tags = {
  /** Whom one can tag here. */
  people: readonly MentionPerson[];
  /** Whom a whole name tags, though nobody picked them. */
  known: readonly MentionPerson[];
  pick: (person: MentionPerson) => void;
  dialog: ReactNode;
};

/** The people whom a message tags. Under a ticket, what becomes of those who do not see it. */
export function useTags(
  box: RefObject<HTMLTextAreaElement | null>,
  store: UnsentStore,
  conversation: Conversation,
): Tags {
  const toast = useToast();
  const { others, known } = useOthers(conversation);
  const { data: access, refetch } = useQuery(mentionAccessQuery(conversation));
  // The person the dialog is open for, or null while it is closed.
  const [asked, setAsked] = useState<MentionPerson | null>(null);
  // Until access is read, nobody counts as outside, so picks made by then raise no question.
  const { outside = [] } = access ?? {};
  const mailbox = access?.mailbox?.name ?? translate('this mailbox');

  function untag({ membershipId, name }: MentionPerson) {
    // Without a box the tag stays in the store too, since text and store are only changed together
    // here.
    if (!box.current) return;
    editBox(box.current, (text, start) => {
      const shorten = (piece: string) => untagged(piece, name, others);
      // The part ahead of the caret is shortened on its own, and its new length is where the caret
      // goes. If shortening takes 1 character from the 12 ahead of it, the caret lands at 11 and
      // stays beside the same words.
      const caret = shorten(text.slice(0, start)).length;
      return { text: shorten(text), start: caret, end: caret };
    });
    untagPerson(store, membershipId);
  }
  function pick(person: MentionPerson) {
    const { membershipId, name } = person;
    tagPerson(store, person);
    // Somebody who sees the ticket is not in this list, and the pick ends here with the tag in
    // place.
    const outsider = outside.find((one) => one.membershipId === membershipId);
    if (!outsider) return;
    if (outsider.remembered === 'untag') {
      untag(person);
      toast(
        translate('{name} was not tagged: no access to {mailbox} (your saved choice).', { name, mailbox }),
      );
    } else if (outsider.remembered === 'ticket') {
      toast(translate('{name} will be let into this ticket when you send (your saved choice).', { name }));
    } else if (access?.mailbox && !store.get().access[membershipId]) setAsked(person);
  }
  function decide(person: MentionPerson, choice: MentionChoice | null, remember: boolean) {
    // Nothing outside of the dialog can be changed while it is open.
    flushSync(() => setAsked(null));
    // A null choice runs neither branch: the person stays tagged and no access is noted.
    if (choice === 'untag') untag(person);
    else if (choice) giveAccess(store, person.membershipId, choice);
    box.current?.focus();
    // Letting somebody into the mailbox is not saved as a standing choice, even when remembering
    // was asked for.
    if (!remember || !access?.mailbox || !choice || choice === 'mailbox') return;
    // Access is read again once the choice is saved, so that the next pick of this person finds it
    // in outside and skips the dialog. If saving fails, the decision for this message still
    // stands.
    rememberMentionChoice({ mailboxId: access.mailbox.id, membershipId: person.membershipId, choice }).then(
      () => void refetch(),
      () =>
        toast(
          translate('Your choice was used, but it could not be remembered. Try again next time.'),
          'error',
        ),
    );
  }
  const isOutside = new Set(outside.map(({ membershipId }) => membershipId));
  return {
    people: others.map((person) =>
      isOutside.has(person.membershipId) ? { ...person, note: translate('Can’t see this ticket') } : person,
    ),
    known,
    pick,
    dialog: asked && access?.mailbox && (
      <MentionAccessDialog
        person={asked}
        mailbox={access.mailbox.name}
        access={access}
        onDecide={(choice, remember) => decide(asked, choice, remember)}
      />
    ),
  };
}

/**
 * Everyone else. Guests can never see a ticket. A name that only one person has says whom it means; under a ticket somebody has
 * to be picked, since that is when it is asked what they may see.
 */
function useOthers({ kind }: Conversation): {
  others: readonly MentionPerson[];
  known: readonly MentionPerson[];
} {
  // Without a membership this is undefined and equals nobody's id, so nobody is left out as
  // oneself.
  const ownId = useMe().me.membership?.id;
  const { data: people = [] } = usePeople();
  const isUnderTicket = kind === 'ticket';
  const others = people.filter(
    ({ membershipId, guest }) => membershipId !== ownId && !(guest && isUnderTicket),
  );
  if (isUnderTicket) return { others, known: [] };
  // Counted over people and not over others, so that a name one shares with somebody else is not
  // taken as clear. With Ann, Emma Ray and two named Sam Lee, Ann and Emma Ray have a count of 1
  // and Sam Lee has 2; if Ann is the one writing, only Emma Ray is known.
  const times = Map.groupBy(people, ({ name }) => name);
  return { others, known: others.filter(({ name }) => times.get(name)?.length === 1) };
}
