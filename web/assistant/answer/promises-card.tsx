/*
 * Lists the promises an answer found, each with its owner, due day and state, and offers a Done
 * button on those that are also among the person's own. The list comes fixed with the answer,
 * while a query tells which ids are the person's. A promise marked done is remembered in local
 * state and laid over the fixed list.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { AnswerCard } from '#shared/records/sibbo.ts';
import { atNoon, dayWithoutYear } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { keepPromise, myPromisesQuery } from '../queries.ts';
import style from './answer.module.css';

/** What was promised in meetings. Whoever promised it can say that it is done. */
export function PromisesCard({ data: { promises } }: { data: AnswerCard<'promises.open'>['data'] }) {
  // While this loads, or if it fails, the list counts as empty: the promises still show, but
  // without a Done button.
  const { data: mine = [] } = useQuery(myPromisesQuery);
  // Ids marked done here. The answer's own data does not change after saving, so without this set
  // the badge would stay as it was.
  const [kept, setKept] = useState<ReadonlySet<string>>(new Set());
  // One mutation serves the whole card, so every Done button is disabled while one promise is
  // being saved.
  const keeping = useMutation({
    mutationFn: keepPromise,
    // A new set each time, because React skips an update that hands back the same object. `id` is
    // what was given to `mutate`.
    onSuccess: (_, id) => setKept((old) => new Set(old).add(id)),
  });
  return (
    <section className={style.found}>
      <h3>{translate('Promises')}</h3>
      {promises.length === 0 && <p className={text.muted}>{translate('Nothing open. Nice.')}</p>}
      <ul data-all>
        {promises.map(({ id, text: words, owner, dueOn, state }) => {
          // Kept wins over late: a late promise just marked done turns from Late to Kept and loses
          // its button.
          const isKept = state === 'kept' || kept.has(id);
          // Without a due day this is falsy and is filtered out below, so the line shows the owner
          // alone with no dot after it.
          const due = dueOn && translate('due {date}', { date: dayWithoutYear(atNoon(dueOn)) });
          return (
            <li key={id}>
              <div>
                <b dir="auto">{words}</b>
                <small dir="auto">{[owner, due].filter(Boolean).join(' · ')}</small>
              </div>
              <Badge tone={isKept ? 'good' : state === 'late' ? 'bad' : 'sky'}>
                {isKept ? translate('Kept') : state === 'late' ? translate('Late') : translate('Open')}
              </Badge>
              {!isKept && mine.some((promise) => promise.id === id) && (
                <Button
                  size="sm"
                  variant="secondary"
                  aria-label={`${translate('Done')}: ${words}`}
                  disabled={keeping.isPending}
                  onClick={() => keeping.mutate(id)}
                >
                  {translate('Done')}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
      {keeping.isError && <Notice kind="error">{translate('Could not save that. Try again.')}</Notice>}
    </section>
  );
}
