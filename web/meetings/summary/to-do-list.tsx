/*
 * Lists a meeting's to-dos with the reader's own on top, named “You”, each with its due day if it
 * has one and whatever `see` returns for it. Whose they are is decided by name alone, and the
 * order is worked out on each render.
 */
import { type ReactNode, useId } from 'react';
import type { ToDo } from '#shared/vocabulary/meeting-summaries.ts';
import { useMe } from '#web/foundation/me.tsx';
import { translate } from '#web/foundation/words.ts';
import { dueDayText } from '../times.ts';
import { CountedTitle, FoldList } from './lists.tsx';
import style from './summary.module.css';
import { isSpeakerLabel } from './summary-texts.ts';

type ToDoListProps = {
  toDos: readonly ToDo[];
  /** Leads to where it came up. */
  see: (index: number, item: string) => ReactNode;
};

/** Next steps and promises, the person's own first. */
export function ToDoList({ toDos, see }: ToDoListProps) {
  const id = useId();
  const myName = useMe().me.user.displayName;
  // An owner of “you” counts as the reader, and so does their display name, both without regard to
  // capitals and outer spaces. A to-do without an owner is not theirs.
  const isMine = ({ owner }: ToDo) => {
    const named = owner?.trim().toLowerCase();
    return named === 'you' || (named !== undefined && named === myName.trim().toLowerCase());
  };
  // The index is taken before sorting, because `see` is called with it. If only the second of
  // three is theirs, the order is 1, 0, 2 and the first row still calls `see` with 1.
  const placed = toDos.map((toDo, index) => ({ toDo, index, mine: isMine(toDo) }));
  // Their own come first, and each keeps its place for the transcript.
  const ordered = [...placed.filter(({ mine }) => mine), ...placed.filter(({ mine }) => !mine)];
  if (toDos.length === 0) return null;
  return (
    <section>
      <CountedTitle id={id} n={toDos.length}>
        {translate('To do')}
      </CountedTitle>
      <FoldList labelledBy={id}>
        {ordered.map(({ toDo: { owner, text: words, due }, index, mine }) => (
          <li key={index}>
            <span dir="auto">
              {owner && (
                <>
                  <b className={isSpeakerLabel(owner) ? style.unnamed : undefined}>
                    {mine ? translate('You') : owner}
                  </b>
                  {' · '}
                </>
              )}
              {words}
              {due && <small>{translate('by {date}', { date: dueDayText(due) })}</small>}
            </span>
            {see(index, words)}
          </li>
        ))}
      </FoldList>
    </section>
  );
}
