/*
 * Lists promises with their state and gives a “Done” button to those that are also among the
 * person's own. The list comes with the answer and is not fetched again here, so promises marked
 * as done are remembered in the card and laid over the state they came with.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { atNoon, dayWithoutYear } from '#web/foundation/format.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { keepPromise, myPromisesQuery } from '../queries.ts';
import type { CardProps } from './card-props.ts';
import { LookupFrame, LookupRow, LookupRows } from './frame.tsx';

/** What was promised in meetings. Whoever promised it can say that it is done. */
export function PromisesCard({ card: { data } }: CardProps<'promises.open'>) {
  // Empty until the query has loaded, so the buttons appear late rather than on promises of
  // others.
  const { data: mine = [] } = useQuery(myPromisesQuery);
  const [kept, setKept] = useState<ReadonlySet<string>>(new Set());
  const keeping = useMutation({
    mutationFn: keepPromise,
    // id is what mutate was called with. The set is copied because React would not render again
    // for the same object, and the badge turns to “Kept” only after the server agreed.
    onSuccess: (_, id) => setKept((old) => new Set(old).add(id)),
  });
  return (
    <LookupFrame title={translate('Promises')}>
      <LookupRows rows={data.promises} none={translate('Nothing open. Nice.')} shown={Infinity}>
        {({ id, text: words, owner, dueOn, state }) => {
          // Kept is tested before late, so a late promise that was just done shows “Kept” and
          // loses its button.
          const isKept = state === 'kept' || kept.has(id);
          const due = dueOn && translate('due {date}', { date: dayWithoutYear(atNoon(dueOn)) });
          return (
            <LookupRow key={id} title={words} detail={[owner, due]}>
              <Badge tone={isKept ? 'good' : state === 'late' ? 'bad' : 'sky'}>
                {isKept ? translate('Kept') : state === 'late' ? translate('Late') : translate('Open|state')}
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
            </LookupRow>
          );
        }}
      </LookupRows>
      {keeping.isError && <Notice kind="error">{translate('Could not save that. Try again.')}</Notice>}
    </LookupFrame>
  );
}
