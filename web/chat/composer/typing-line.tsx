/*
 * Turns the ids of those who are typing into names and the names into one line, which is empty
 * when there are none.
 */
import { useTypingWho } from '#web/foundation/live/typing.ts';
import { usePeople } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';
import style from './chat-composer.module.css';

/** Who else is writing there. Its place is always kept, so that nothing moves when somebody begins. */
export function TypingLine({
  conversationId,
  parentId,
}: {
  conversationId: string;
  parentId: string | null;
}) {
  const who = useTypingWho(conversationId, parentId ?? undefined);
  const { data: people = [] } = usePeople();
  // An id that is not among the people adds no name, so the line stays empty until they have
  // loaded.
  const names = who.flatMap((id) => people.find(({ membershipId }) => membershipId === id)?.name ?? []);
  return (
    <p aria-live="polite" className={style.typing}>
      {typingText(names)}
    </p>
  );
}

/**
 * One or two people are named; from the third on, no names are given.
 */
function typingText([first, second, ...more]: readonly string[]): string {
  if (!first) return '';
  if (!second) return translate('{name} is typing…', { name: first });
  if (more.length > 0) return translate('Several people are typing…');
  return translate('{first} and {second} are typing…', { first, second });
}
