/*
 * Tells in one line who joined a team or channel, or who added them, and offers to greet them. The
 * sentence is put together from the note, with the reader's own membership replaced by a form of
 * "you". Pressing the button sends the greeting and then has the message refreshed; which button
 * is shown depends on the note's flags, not on state kept here.
 */
import type { ChatMessage, JoinedNote } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { listText } from '#web/foundation/format.ts';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { currentLanguage, translate } from '#web/foundation/words.ts';
import { sayHi } from '../../data/queries.ts';
import { refreshMessage } from '../../data/refresh-message.ts';
import type { RowConversation } from '../row-conversation.ts';

type JoinedLineProps = { message: ChatMessage; joined: JoinedNote; conversation: RowConversation };

export function JoinedLine({ message, joined, conversation }: JoinedLineProps) {
  const ownId = useMe().me.membership?.id;
  // The first function does the work, the second refreshes the message, so that a changed note can
  // swap the buttons.
  const greeting = useAction(
    () => sayHi(message.id),
    () => refreshMessage(message),
  );
  return (
    <p>
      {joinedText(joined, conversation.title, ownId)} <Ago time={message.at} />
      {joined.canSayHi && (
        <Button variant="secondary" size="sm" busy={greeting.isPending} onClick={() => greeting.mutate()}>
          {translate('Say hi')} 👋
        </Button>
      )}
      {joined.saidHi && (
        <Button variant="secondary" size="sm" disabled>
          {translate('You said hi')}
        </Button>
      )}
    </p>
  );
}

function joinedText({ by, people, kind }: JoinedNote, channel: string, ownId: string | undefined): string {
  const isOwn = ({ membershipId }: NamedPerson) => membershipId === ownId;
  // In lower case, because the names may stand in the middle of a sentence, as in "Ana added you".
  const names = listText(people.map((person) => (isOwn(person) ? translate('you') : person.name)));
  if (by) return translate('{by} added {names}', { by: isOwn(by) ? translate('You') : by.name, names });
  // Without an adder the names open the sentence, so their first letter is raised by the rules of
  // the reader's language: "you" becomes "You".
  const first = names.slice(0, 1).toLocaleUpperCase(currentLanguage()) + names.slice(1);
  return kind === 'team'
    ? translate('{names} joined the team', { names: first })
    : translate('{names} joined #{channel}', { names: first, channel });
}
