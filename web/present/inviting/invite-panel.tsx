/*
 * Lets a presenter pick channels and people and sends them an invitation to the presentation. A
 * button and the panel take turns in the same place. The choice and the search are kept as unsent
 * forms under the presentation's id, so closing the panel does not lose them; sending or
 * cancelling clears both. The lists come from the chat sidebar and the team, are narrowed by the
 * search, and feed checkboxes that write back to the kept choice.
 */
import { useMutation } from '@tanstack/react-query';
import { UserPlus } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { MOST_INVITED } from '#shared/vocabulary/presentations.ts';
import { ApiError } from '#web/foundation/api.ts';
import { ConversationIcon, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { listText } from '#web/foundation/format.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { invite } from '../queries.ts';
import style from './invite-panel.module.css';

type InviteProps = { presentationId: string; onInvited: () => void };

export function InviteTeamButton(props: InviteProps) {
  // `button again` looks like `button` but takes the focus, so a keyboard user who closes the
  // panel goes on where they opened it. At first the button must not draw the focus to itself.
  const [shown, setShown] = useState<'button' | 'panel' | 'button again'>('button');
  if (shown === 'panel') return <InvitePanel {...props} onClose={() => setShown('button again')} />;
  return (
    <Button
      variant="secondary"
      icon={<UserPlus />}
      autoFocus={shown === 'button again'}
      onClick={() => setShown('panel')}
    >
      {translate('Invite the team')}
    </Button>
  );
}

const NOBODY: { conversationIds: string[]; membershipIds: string[] } = {
  conversationIds: [],
  membershipIds: [],
};
const NOTHING = { typed: '' };
/**
 * The names are the fields of `NOBODY` and of the invitation sent, so one `toggle` and one
 * `choiceOf` serve channels and people alike.
 */
const KINDS = ['conversationIds', 'membershipIds'] as const;
type Kind = (typeof KINDS)[number];

/**
 * Kept outside the component so that it stays the same function. React calls a new ref function
 * after each render, and that would pull the focus back to the search at every tick of a checkbox.
 */
const focusFirst = (search: HTMLInputElement | null) => search?.focus();

export function InvitePanel({ presentationId, onInvited, onClose }: InviteProps & { onClose: () => void }) {
  const toast = useToast();
  // It outlives the sheet that it stands in, and the page. The same people are invited once, also when an answer was lost.
  const { form: chosen, change, sendOnce, clear } = useUnsentForm(`invite.${presentationId}`, NOBODY);
  // Separate from the choice, so that emptying the search leaves the ticked boxes alone.
  const search = useUnsentForm(`invite.search.${presentationId}`, NOTHING);
  const { typed } = search.form;
  const forget = () => {
    clear();
    search.clear();
  };
  const { channels, people, error } = useInvitable();
  // With nothing typed, or just spaces, this is empty, and `includes` then lets every name
  // through.
  const wanted = typed.trim().toLowerCase();
  const isWanted = (name: string) => name.toLowerCase().includes(wanted);
  const toggle = (kind: Kind, id: string) => {
    const { [kind]: ids } = chosen;
    // Ticking adds the id at the end, ticking again takes it out: `[a, b]` with `a` becomes `[b]`,
    // and with `c` becomes `[a, b, c]`.
    change({ [kind]: ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id] });
  };
  const sending = useMutation({
    mutationFn: () =>
      sendOnce(
        { conversationIds: chosen.conversationIds, membershipIds: chosen.membershipIds },
        (invitation) => invite(presentationId, invitation),
      ),
    // Given to `useMutation` and not to `mutate`, so it also runs when the panel was closed while
    // sending. The kept choice is then cleared all the same, and does not turn up again for people
    // who are invited already.
    onSuccess: ({ conversations, people: invited }) => {
      toast(translate('Invited {list}', { list: listText(countsOf(conversations, invited)) }));
      forget();
      onInvited();
      onClose();
    },
  });
  const choiceOf = (kind: Kind, id: string) => {
    const isChosen = chosen[kind].includes(id);
    // At the limit the boxes not yet ticked are locked, while ticked ones stay open, or nobody
    // could make room for another. The limit counts for channels and for people separately. While
    // sending, nothing can be changed.
    return {
      checked: isChosen,
      disabled: sending.isPending || (!isChosen && chosen[kind].length >= MOST_INVITED),
      onChange: () => toggle(kind, id),
    };
  };
  // Counts what is chosen, also where the search hides it at the moment, because that is what will
  // be sent.
  const n = chosen.conversationIds.length + chosen.membershipIds.length;
  const isFull = KINDS.some((kind) => chosen[kind].length >= MOST_INVITED);
  // Goes through the whole list of channels and not the found ones, so the warning stays when a
  // search hides a chosen channel. Chosen channels with 2, 0 and 1 guests give 3.
  const guests = (channels ?? [])
    .filter(({ id }) => chosen.conversationIds.includes(id))
    .reduce((sum, channel) => sum + channel.guests, 0);
  const found = {
    channels: (channels ?? []).filter(({ title }) => isWanted(title)),
    people: (people ?? []).filter(({ name }) => isWanted(name)),
  };
  /** It leaves the panel, and not the whole presentation behind it. */
  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing a word, Escape belongs to it and drops that word.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // The first Escape empties the search and the next one closes. Closing this way keeps the
    // choice for the next time.
    if (typed) search.clear();
    else onClose();
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- how one leaves it
    <section aria-label={translate('Invite the team')} className={style.panel} onKeyDown={onKeyDown}>
      <p className={text.muted}>{translate('They get a message from you with Join. No code to type.')}</p>
      <input
        type="search"
        className={fields.control}
        aria-label={translate('Find a channel or a person')}
        placeholder={translate('Find a channel or a person')}
        ref={focusFirst}
        value={typed}
        onChange={({ target }) => search.change({ typed: target.value })}
      />
      <ErrorNotice error={error} />
      {!channels && !people && !error && <Loading />}
      <ul aria-label={translate('Channels and people')} className={style.choices}>
        {found.channels.map((channel) => (
          <li key={channel.id}>
            <label className={controls.choice}>
              <input type="checkbox" {...choiceOf('conversationIds', channel.id)} />
              <span className={style.sign}>
                <ConversationIcon conversation={channel} />
              </span>
              <span dir="auto" className={text.clip} title={channel.title}>
                {channel.title}
              </span>
            </label>
          </li>
        ))}
        {found.people.map(({ membershipId, name, guest }) => (
          <li key={membershipId}>
            <label className={controls.choice}>
              <input type="checkbox" {...choiceOf('membershipIds', membershipId)} />
              <span className={style.sign}>
                <PersonAvatar membershipId={membershipId} name={name} size={24} />
              </span>
              <span dir="auto" className={text.clip} title={name}>
                {name}
              </span>
              {guest && <Badge>{translate('Guest')}</Badge>}
            </label>
          </li>
        ))}
      </ul>
      {channels && people && found.channels.length + found.people.length === 0 && (
        <p className={text.muted}>{translate('Nothing called that.')}</p>
      )}
      {isFull && (
        <p className={text.muted}>
          {translate('You can invite {n} channels and {n} people at a time.', { n: MOST_INVITED })}
        </p>
      )}
      {guests > 0 && (
        <Notice kind="warn">
          {guests === 1
            ? translate('1 guest from outside your company will see this and can join.')
            : translate('{n} guests from outside your company will see this and can join.', { n: guests })}
        </Notice>
      )}
      {sending.error && (
        <Notice kind="error">
          {sending.error instanceof ApiError
            ? sending.error.message
            : translate('The invitations were not sent. Try again.')}
        </Notice>
      )}
      <footer>
        <Button disabled={n === 0} busy={sending.isPending} onClick={() => sending.mutate()}>
          {n > 0 ? translate('Invite {n}', { n }) : translate('Invite')}
        </Button>
        <Button
          variant="secondary"
          onClick={() => {
            // Cancelling gives up the choice, unlike leaving with Escape.
            forget();
            onClose();
          }}
        >
          {translate('Cancel')}
        </Button>
      </footer>
    </section>
  );
}

/** The channels where the person may write, and everybody else. */
function useInvitable() {
  const side = useChatSidebar();
  const team = usePeople();
  // Undefined for someone without a membership; then nobody is filtered out below.
  const ownId = useMe().me.membership?.id;
  // Both lists are undefined until their data is there, and not empty. The panel relies on that:
  // it shows that it is loading while neither has come, and says that nothing was found once both
  // have.
  return {
    channels: side.data?.channels.filter(({ archived, can }) => can.post && !archived),
    people: team.data?.filter(({ membershipId }) => membershipId !== ownId),
    error: side.error ?? team.error,
  };
}

/**
 * A count of zero leaves no entry, so the list names just what was invited: 1 and 3 give "1
 * channel" and "3 people", 0 and 1 give "1 person" alone.
 */
function countsOf(conversations: number, people: number): string[] {
  return [
    ...(conversations === 1 ? [translate('{n} channel', { n: 1 })] : []),
    ...(conversations > 1 ? [translate('{n} channels', { n: conversations })] : []),
    ...(people === 1 ? [translate('{n} person', { n: 1 })] : []),
    ...(people > 1 ? [translate('{n} people', { n: people })] : []),
  ];
}
