/*
 * Lists the members of a conversation with their badges and lets those with the right take
 * somebody out. The buttons in the list do not remove anyone: they put the member into the state
 * leaving, which opens the confirm dialog, and it is the dialog that sends the request. Closing
 * the dialog sets leaving back to null. Adding people is left to the caller through onAdd.
 */
import { useState } from 'react';
import type { Conversation, ConversationMember } from '#shared/records/chat.ts';
import { inEnglish } from '#shared/words.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { byName } from '#web/foundation/name-order.ts';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { removeMember } from '../../channels/queries.ts';
import { features } from '../../features.ts';
import style from './about.module.css';

type ConversationPeopleProps = { conversation: Conversation; onAdd: () => void };

export function ConversationPeople({ conversation, onAdd }: ConversationPeopleProps) {
  // The heading counts with memberCount, while the rows come from members; the two are separate
  // fields, so do not replace one by the length of the other.
  const { members, memberCount, can } = conversation;
  // Without a membership this is undefined and matches no row: nobody is marked as "(you)", and no
  // row loses its remove button for being one’s own.
  const me = useMe().me.membership?.id;
  // Holds the member somebody asked to remove, or null while the dialog is closed. One dialog thus
  // serves the whole list.
  const [leaving, setLeaving] = useState<ConversationMember | null>(null);
  const channel = conversationTitle(conversation);
  return (
    <>
      <header>
        <h3>{translate('People ({n})', { n: memberCount })}</h3>
        {can.addMembers && (
          <Button variant="ghost" size="sm" onClick={onAdd}>
            {translate('Add people')}
          </Button>
        )}
      </header>
      <ul aria-label={translate('People in {name}', { name: channel })} className={style.people}>
        {byName(members).map((member) => {
          const { membershipId, name, guest, developer } = member;
          // One’s own row has no remove button, even with the right to remove members; leaving a
          // channel is done in the settings menu.
          const isMe = membershipId === me;
          return (
            <li key={membershipId}>
              <PersonAvatar membershipId={membershipId} name={name} size={28} />
              <span dir="auto" className={text.clip} title={name}>
                {name}
              </span>
              {isMe && <small>{translate('(you)')}</small>}
              {guest && <Badge tone="lemon">{translate('Guest')}</Badge>}
              {developer && <Badge tone="lilac">{inEnglish('Halvo Developer')}</Badge>}
              <PersonBadges membershipId={membershipId} />
              {can.removeMembers && !isMe && (
                <Button
                  variant="ghost"
                  size="sm"
                  aria-label={translate('Remove {name} from {channel}', { name, channel })}
                  onClick={() => setLeaving(member)}
                >
                  {translate('Remove')}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
      <RemoveDialog conversation={conversation} person={leaving} onClose={() => setLeaving(null)} />
    </>
  );
}

/**
 * Features without a PersonBadge leave an undefined entry, which React does not draw. The index is
 * a sound key because it is the feature’s place in a fixed list.
 */
const PersonBadges = ({ membershipId }: { membershipId: string }) =>
  // oxlint-disable-next-line react/no-array-index-key -- features never change places
  features.map(({ PersonBadge }, place) => PersonBadge && <PersonBadge key={place} {...{ membershipId }} />);

type RemoveDialogProps = {
  conversation: Conversation;
  person: ConversationMember | null;
  onClose: () => void;
};

function RemoveDialog({ conversation, person, onClose }: RemoveDialogProps) {
  const toast = useToast();
  // The dialog is rendered even while nobody is chosen, so the name falls back to an empty text
  // then.
  const names = { name: person?.name ?? '', channel: conversationTitle(conversation) };
  // The member comes in as the argument of mutate, so the request is about the person who was
  // confirmed and does not depend on the state at a later time. On success a toast tells who was
  // taken out of which channel. The dialog is closed in onSettled, after success and failure
  // alike, and until then it stays open and busy.
  const removing = useAction(
    ({ membershipId }: ConversationMember) => removeMember(conversation.id, membershipId),
    () => {
      toast(translate('{name} was taken out of {channel}', names));
    },
  );
  return (
    <ConfirmDialog
      open={person !== null}
      title={translate('Remove {name} from {channel}?', names)}
      text={
        conversation.private
          ? translate('They will no longer see this private channel or its messages.')
          : translate('They stop getting its messages. It is an open channel, so they can join it again.')
      }
      confirmLabel={translate('Remove')}
      danger
      busy={removing.isPending}
      onConfirm={() => person && removing.mutate(person, { onSettled: onClose })}
      onCancel={onClose}
    />
  );
}
