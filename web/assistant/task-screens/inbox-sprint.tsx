/*
 * Walks the person through a fixed row of tickets, showing one card at a time and ending with a
 * small celebration. The list is taken once from the query, while the sprint object keeps the
 * place in it and the drafts made so far. Whenever the current ticket changes, an effect asks the
 * sprint for its draft, and the card gets it through the sprint's store. Skipping and advancing go
 * to the sprint as well, never to the list.
 */
import { useEffect, useRef, useState } from 'react';
import type { InboxSprint } from '#shared/records/sibbo.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { SibboFigure } from '../figure/sibbo-figure.tsx';
import { useMascotOutfit, useSibboCalm } from '../figure/wearing.ts';
import { cheerMascot } from '../public/cheer.ts';
import { useInboxSprint } from '../queries.ts';
import { createSprint } from './sprint.ts';
import { SprintCard } from './sprint-card.tsx';
import type { TaskProps } from './task.ts';
import { TaskFrame, useTellRunning } from './task-frame.tsx';
import style from './task-screens.module.css';

/** The tickets that wait for the person, one at a time, each with a reply that Sibbo has drafted. */
export function InboxSprintScreen({ onBack, onLeave, onRunning }: TaskProps) {
  const { data, error } = useInboxSprint();
  // What comes or goes meanwhile changes no place in the row.
  const [tickets, setTickets] = useState<InboxSprint['tickets'] | null>(null);
  // Sets state while rendering, which is fine because it happens once: after that tickets is no
  // longer null. An empty list counts as taken, too.
  if (data && !tickets) setTickets(data.tickets);
  const asker = useMe().me.membership?.id ?? '';
  // Made once for as long as the screen is mounted. A new sprint on each render would lose the
  // place and the drafts.
  const [sprint] = useState(() => createSprint(asker));
  const { place, drafts } = useStore(sprint.state);
  const n = tickets?.length ?? 0;
  // Undefined before the list is there and again when place has passed the last ticket. With n
  // above 0, the latter is what brings up InboxZero.
  const current = tickets?.[place];
  const currentId = current?.id;
  useEffect(() => {
    if (currentId) void sprint.draft(currentId);
  }, [sprint, currentId]);
  // Counts as running until the current ticket has an entry in drafts.
  useTellRunning(currentId !== undefined && !drafts.has(currentId), onRunning);
  // With 3 tickets, place 0 reads '1 of 3' and 3 to go, the current one included. At place 3 the
  // minimum keeps the title at '3 of 3' instead of '4 of 3'.
  return (
    <TaskFrame
      title={translate('Inbox sprint')}
      about={n > 0 && translate('{i} of {n}', { i: Math.min(place + 1, n), n })}
      onBack={onBack}
    >
      {!tickets && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {tickets && n === 0 && <p>{translate('No emails waiting on you.')}</p>}
      {current && (
        <>
          <SprintCard
            key={current.id}
            ticket={current}
            draft={drafts.get(current.id)}
            isFirst={place === 0}
            onSkip={() => sprint.skip(current.id)}
            onAdvance={sprint.advance}
            onLeave={onLeave}
          />
          <p className={style.togo}>{translate('{n} to go', { n: n - place })}</p>
        </>
      )}
      {n > 0 && !current && <InboxZero />}
    </TaskFrame>
  );
}

/**
 * Mounted only when the last card has gone, so its effect cheers at that moment and not on later
 * renders.
 */
function InboxZero() {
  const { outfit } = useMascotOutfit(useMe().me.user.id);
  const isCalm = useSibboCalm();
  const end = useRef<HTMLDivElement>(null);
  useEffect(() => {
    cheerMascot();
    // The button that was pressed has gone with the last card.
    end.current?.focus({ preventScroll: true });
  }, []);
  return (
    <div ref={end} tabIndex={-1} role="status" className={style.zero}>
      <SibboFigure face="happy" size={96} outfit={outfit} still={isCalm} />
      <p>{translate('Inbox zero. You did it!')}</p>
    </div>
  );
}
