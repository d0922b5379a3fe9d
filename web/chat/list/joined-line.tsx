/*
 * Draws the line that tells who joined or was added, and offers a greeting where `joined` allows
 * it. A press sends the greeting for this message and, once that has worked, refreshes the
 * message. The buttons follow the flags in `joined` and not the outcome of the call, so they
 * change only when the message arrives with other flags.
 */
import { useMutation } from '@tanstack/react-query';
import type { ChatMessage, JoinedNote } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { ApiError } from '#web/foundation/api.ts';
import { listText } from '#web/foundation/format.ts';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { currentLanguage, translate } from '#web/foundation/words.ts';
import { refreshMessage } from '../data/refresh-message.ts';
import { sayHi } from '../queries.ts';
import type { RowConversation } from './message-row.tsx';
import { SystemTime } from './system-message-row.tsx';

type JoinedLineProps = { message: ChatMessage; joined: JoinedNote; conversation: RowConversation };

export function JoinedLine({ message: { id, at }, joined, conversation }: JoinedLineProps) {
  const ownId = useMe().me.membership?.id;
  const toast = useToast();
  const greeting = useMutation({
    mutationFn: () => sayHi(id),
    onSuccess: () => refreshMessage(id),
    onError: (error) =>
      toast(error instanceof ApiError ? error.message : translate('That did not work. Try again.'), 'error'),
  });
  return (
    <p>
      {joinedText(joined, conversation.title, ownId)} <SystemTime at={at} />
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

/**
 * `by` is looked at before `kind`: people whom somebody added get the same sentence in a team and
 * in a channel.
 */
function joinedText({ by, people, kind }: JoinedNote, channel: string, ownId: string | undefined): string {
  const isOwn = ({ membershipId }: NamedPerson) => membershipId === ownId;
  const names = listText(people.map((person) => (isOwn(person) ? translate('you') : person.name)));
  if (by) return translate('{by} added {names}', { by: isOwn(by) ? translate('You') : by.name, names });
  // Here the names open the sentence, so a leading “you” has to become “You”; after “added” it
  // stays small. The language matters for the capital: in Turkish, i becomes İ.
  const first = names.slice(0, 1).toLocaleUpperCase(currentLanguage()) + names.slice(1);
  return kind === 'team'
    ? translate('{names} joined the team', { names: first })
    : translate('{names} joined #{channel}', { names: first, channel });
}
