/*
 * Shows the newest check-in in full and earlier ones folded away in short, with a button to ask
 * for another. All of it comes from one query, which also says whether this person may ask and how
 * many requests are left today. While the newest one is ready, an invisible Seen watches the card
 * and marks that check-in as seen once it comes into sight.
 */
import { useMutation } from '@tanstack/react-query';
import { CalendarCheck, RefreshCw } from 'lucide-react';
import { type RefObject, useEffect, useRef } from 'react';
import type { QimoCheckin } from '#shared/records/qimo-reviews.ts';
import { formatDateTime, weekOfText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useInSight } from '#web/foundation/ui/use-in-sight.ts';
import { translate, withDots } from '#web/foundation/words.ts';
import { askForCheckin, isWriting, markCheckinSeen, useCheckins } from '../review/queries.ts';
import { CheckinBody } from './checkin-body.tsx';
import style from './checkins.module.css';

/** The newest check-in, earlier ones, and a way to ask for another. For those who run the team. */
export function CheckinCard() {
  const { data: list } = useCheckins(true);
  const asking = useMutation({ mutationFn: askForCheckin });
  // Asking can fail because the person has not yet agreed to the use of Halvo Qimo. While the
  // dialog for that is open, the error is held back, as the dialog already says what is needed. If
  // it closes and the error is still there, it shows. Other errors show at any time.
  const isConsentOpen = useStore(isAskingConsent);
  // Handed to Seen, which draws nothing and so has no element of its own to watch.
  const card = useRef<HTMLDivElement>(null);
  // Stands for the whole card until there is a list, so everything below can count on one.
  if (!list) return <SkeletonRows rows={2} />;
  const { checkins, canCheckIn, leftToday } = list;
  // Relies on the list coming newest first. With an empty list `newest` is undefined, and the card
  // explains what a check-in is.
  const [newest, ...earlier] = checkins;
  // It goes on once the person has allowed it.
  const error = isConsentOpen && needsQimoConsent(asking.error) ? null : asking.error;
  // The key on Seen makes a new check-in start with a fresh watcher; without it, the sight of the
  // one before would count for the new one, too. The button is disabled when nothing is left for
  // today and also while any check-in in the list is being written, so two are not asked for at
  // once.
  return (
    <div ref={card} className={style.card}>
      {newest?.status === 'ready' && <Seen key={newest.id} id={newest.id} card={card} />}
      <header>
        <h3>
          <CalendarCheck />
          {newest
            ? translate('Weekly check-in · {week}', {
                week: weekOfText(newest.week).replace('Week of', 'week of'),
              })
            : translate('Weekly check-in')}
        </h3>
        {canCheckIn && (
          <Button
            size="sm"
            variant="secondary"
            icon={<RefreshCw />}
            busy={asking.isPending}
            disabled={leftToday === 0 || checkins.some(isWriting)}
            onClick={() => asking.mutate()}
          >
            {translate('Check in now')}
          </Button>
        )}
      </header>
      <ErrorNotice error={error} />
      {newest ? (
        <CheckinBody checkin={newest} />
      ) : (
        <p className={text.soft}>
          {translate(
            'Every Monday morning Halvo Qimo looks over your inbox: what is waiting longest, who has gone quiet, how the week compares, and suggests a few next moves. Nothing happens until you tap one.',
          )}
        </p>
      )}
      {canCheckIn && leftToday === 0 && (
        <p className={text.muted}>
          {translate('You have asked for 3 check-ins today. The weekly one still comes on Monday.')}
        </p>
      )}
      {earlier.length > 0 && (
        <Fold title={translate('Earlier check-ins')}>
          <ul className={style.earlier}>
            {earlier.map((checkin) => (
              <li key={checkin.id}>
                <p className={text.muted}>{whenText(checkin)}</p>
                <CheckinBody checkin={checkin} short />
              </li>
            ))}
          </ul>
        </Fold>
      )}
    </div>
  );
}

/**
 * Falls back to the time of creation for a check-in that has no ready time. One that nobody asked
 * for has no name to show, so its third entry is empty of words.
 */
const whenText = ({ week, readyAt, createdAt, requestedBy }: QimoCheckin): string =>
  withDots([
    weekOfText(week),
    formatDateTime(readyAt ?? createdAt),
    requestedBy && translate('asked by {name}', { name: requestedBy }),
  ]);

/** Once somebody has it before their eyes, what told them of it is read, too. */
function Seen({ id, card }: { id: string; card: RefObject<HTMLElement | null> }) {
  // With `once`, scrolling the card out of sight and back does not count again.
  const isSeen = useInSight(card, { once: true });
  // Depends on the id and on being seen, so other renders of the card do not mark it again.
  useEffect(() => {
    if (isSeen) markCheckinSeen(id);
  }, [id, isSeen]);
  // A component and not a hook in the card, because it has to come and go with the status and
  // start over by key.
  return null;
}
