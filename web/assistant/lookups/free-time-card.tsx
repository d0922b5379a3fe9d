/*
 * Offers free times as chips, grouped by day in the time zone of the answer. What a chip does
 * hangs on whether an appointment among the actions still waits for approval: if so, the press
 * moves it to that time through a mutation and then calls onChanged; if not, the press asks the
 * chat to book the time. The chip of the appointment's current time is marked as pressed, and
 * during a move the mark sits on the time just pressed.
 */
import { useMutation } from '@tanstack/react-query';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { wordKey } from '#shared/words.ts';
import { clockIn, listText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { ownWords } from '../own-words.ts';
import { editAction } from '../queries.ts';
import type { CardProps } from './card-props.ts';
import { LookupChip, LookupChips, LookupFrame, ZoneLine } from './frame.tsx';
import style from './lookups.module.css';

type FreeTimes = CardProps<'calendar.free'>['card']['data'];

/**
 * A missing value falls through to the last line and comes back as it is, so no hours are claimed;
 * a value other than the two named ones means the plain working week.
 */
const hoursText = (hours: FreeTimes['hours']): string | undefined => {
  if (hours === 'yours') return translate('Your hours');
  if (hours === 'vavado') return translate('Vavado hours');
  return hours && translate('Monday to Friday, 9 to 5');
};

/**
 * Being a type guard, it also lets the card read card.start from the action it finds.
 */
const isWaiting = (action: SibboAction): action is SibboAction<'crm.appointment'> =>
  action.kind === 'crm.appointment' && action.status === 'proposed';

/** Times at which everybody has time. An appointment that waits to be booked moves to the one that is pressed. */
export function FreeTimeCard({ card, actions, busy, onAsk, onChanged }: CardProps<'calendar.free'>) {
  const { timeZone, slots, hours, people = [] } = card.data;
  // The first waiting appointment is the one that moves, should there be several. Once it is no
  // longer 'proposed', the chips go back to asking.
  const appointment = actions.find(isWaiting);
  const moving = useMutation({
    // The empty id only satisfies the types: the chips call mutate just where there is an
    // appointment.
    mutationFn: (at: string) => editAction(appointment?.id ?? '', { at }),
    onSuccess: onChanged,
  });
  const clock = clockIn(timeZone);
  const others = people.filter(({ me }) => !me);
  // False when nobody else is asked for, so the line above the times then has the hours alone.
  const together =
    others.length > 0 && listText([translate('You'), ...others.map(({ firstName }) => firstName)]);
  // Days are cut in the zone of the answer, not that of the browser, so a slot near midnight
  // stands under the right day. A Map keeps the order in which keys first appear, so days follow
  // the order of the slots.
  const days = Map.groupBy(slots, ({ start }) => clock.day(start));
  // What is pressed shows at once, and goes back where it failed.
  const start = moving.isPending ? moving.variables : appointment?.card.start;
  return (
    <LookupFrame title={others.length > 0 ? translate('Free together') : translate("You're free")}>
      <p className={text.muted}>{withDots([together, hoursText(hours)])}</p>
      <ZoneLine zone={slots[0] && clock.zoneAt(slots[0].start)} />
      {others
        .filter(({ calendar }) => !calendar)
        .map(({ id, firstName }) => (
          <p key={id} className={text.muted}>
            {translate("Sibbo can't see {name}'s calendar", { name: firstName })}
          </p>
        ))}
      {slots.length === 0 && <p className={text.muted}>{translate('No free time in those days.')}</p>}
      {[...days].map(([key, times]) => {
        // groupBy makes no empty group, so there is a first slot to name the day; the fallback is
        // for the types.
        const day = clock.wholeDay(times[0]?.start ?? '');
        return (
          <div key={key} className={style.day}>
            <h4>{day}</h4>
            <LookupChips label={day}>
              {times.map((slot) => {
                // The chip is marked by comparing parsed instants, since the same moment can be
                // written with different offsets. With no appointment, pressed is undefined and
                // the chip does not present itself as a toggle.
                const time = clock.time(slot.start);
                return (
                  <LookupChip
                    key={slot.start}
                    pressed={appointment && Date.parse(slot.start) === Date.parse(start ?? '')}
                    disabled={appointment ? moving.isPending : busy}
                    onClick={() => {
                      if (!appointment) {
                        const when = translate('{day} at {time}', { day, time });
                        // A second form of the same time, made of the day key and the 24-hour
                        // clock, so that it does not depend on the reader's language as the shown
                        // words do.
                        const inEnglish = `${key} ${clock.time24(slot.start)}`;
                        onAsk(ownWords(wordKey('Book {when}'), { when }, { when: inEnglish }));
                        return;
                      }
                      moving.mutate(slot.start);
                    }}
                  >
                    {time}
                  </LookupChip>
                );
              })}
            </LookupChips>
          </div>
        );
      })}
      <ErrorNotice error={moving.error} />
    </LookupFrame>
  );
}
