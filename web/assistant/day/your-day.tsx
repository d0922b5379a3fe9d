/*
 * Draws the panel for today: a greeting, one numbered list of things to do, and below it questions
 * and screens to go to. The day comes from a query; `dayItemView` turns each item into words and
 * an optional action, and `ItemAction` turns that action into a link or a button. Nothing is
 * answered here: questions leave through `onAsk`, screens of the sheet through `onOpen`, and
 * `onLeave` tells the owner that the person follows a link within the app.
 */
import { useId } from 'react';
import { Link } from 'react-router';
import type { SibboDay } from '#shared/records/sibbo.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { useMinuteClock } from '#web/foundation/ago.tsx';
import { atNoon, shortDayText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { WaitingSummary } from '#web/meetings/public/waiting-summary.tsx';
import { ownWords } from '../own-words.ts';
import { hideMeetingFromDay, useSibboDay } from '../queries.ts';
import { type DayItemView, type DayQuestion, dayGreeting, dayItemView } from './day-item.ts';
import style from './your-day.module.css';

type YourDayPanelProps = {
  onAsk: (question: DayQuestion) => void;
  /** What the person may see of the CRM and of meetings. */
  abilities: { money: boolean; meetings: boolean };
  /**
   * The list itself opens only `sort`; the other two have fixed links at the foot of the panel.
   */
  onOpen: (screen: 'sort' | 'sprint' | 'receipt') => void;
  onLeave: () => void;
};

/** What today asks of the person, in the order in which it is best done. */
export function YourDayPanel({ onAsk, abilities, onOpen, onLeave }: YourDayPanelProps) {
  const { data: day, error } = useSibboDay();
  const titleId = useId();
  // With an error and no day the whole panel is left out. A day already loaded stays on screen
  // even if a later load fails, and with neither there are placeholder rows. This return has to
  // stay below the hooks, which React needs in the same order on every render.
  if (error && !day) return null;
  // Undefined until the day is there. An overdue item brings up the money question even when
  // `abilities.money` is false.
  const hasOverdue = day?.items.some(({ kind }) => kind === 'overdue');
  // `question` is what is asked, `shown` what is displayed for it, by default the same. The
  // handover link asks its long sentence but shows just "Write my handover".
  const ask = (question: Word, shown = question) =>
    onAsk({ ask: 'chat', ...ownWords(question), shown: translate(shown) });
  return (
    <section tabIndex={-1} aria-labelledby={titleId} className={style.day}>
      <header>
        <h3 id={titleId}>{translate('Your day')}</h3>
        {day && <time dateTime={day.today}>{shortDayText(atNoon(day.today))}</time>}
      </header>
      {day ? <Things {...{ day, onAsk, onOpen, onLeave }} /> : <SkeletonRows rows={3} />}
      <div role="group" aria-label={translate('Ask Sibbo')} className={style.chips}>
        <Chip says={wordKey("What's waiting on me?")} onAsk={ask} />
        <Chip says={wordKey('Sum up my inbox')} onAsk={ask} />
        {(hasOverdue || abilities.money) && <Chip says={wordKey('Who owes us?')} onAsk={ask} />}
        {abilities.meetings && (
          <Chip
            says={wordKey("What's still open?")}
            onAsk={(shown) => ask(wordKey('What did we promise that is still open?'), shown)}
          />
        )}
      </div>
      <p className={style.quiet}>
        <QuietLink onClick={() => onOpen('sprint')}>{translate('Inbox sprint')}</QuietLink>
        {abilities.meetings && (
          <>
            <QuietLink
              onClick={() =>
                ask(
                  wordKey('Write my handover: my open tickets, my promises, money owed and what is booked.'),
                  wordKey('Write my handover'),
                )
              }
            >
              {translate('Handover')}
            </QuietLink>
            <QuietLink
              onClick={() =>
                ask(wordKey('Which clients need my attention, and why?'), wordKey('Client radar'))
              }
            >
              {translate('Client radar')}
            </QuietLink>
          </>
        )}
        <QuietLink onClick={() => onOpen('receipt')}>{translate('Your week with Sibbo')}</QuietLink>
      </p>
    </section>
  );
}

/**
 * Hands its own label back to `onAsk`. Most chips ask just that; "What's still open?" uses the
 * label as the shown text and asks a fuller question.
 */
const Chip = ({ says, onAsk }: { says: Word; onAsk: (says: Word) => void }) => (
  <Button size="sm" variant="secondary" onClick={() => onAsk(says)}>
    {translate(says)}
  </Button>
);

const QuietLink = ({ onClick, children }: { onClick: () => void; children: string }) => (
  <button type="button" className={text.link} onClick={onClick}>
    {children}
  </button>
);

type ThingsProps = { day: SibboDay } & Pick<YourDayPanelProps, 'onAsk' | 'onOpen' | 'onLeave'>;

/**
 * Items and meetings share one run of numbers, items first. The greeting goes by the device's
 * local hour, while `today` comes with the day and decides what is overdue.
 */
function Things({ day: { today, firstName, items, meetings }, onAsk, onOpen, onLeave }: ThingsProps) {
  // Two items and one meeting make "3 things, in order." At 0 the list is left out and only the
  // sentence remains.
  const n = items.length + meetings.length;
  return (
    <>
      <p>{dayGreeting(firstName, new Date(useMinuteClock()).getHours())}</p>
      <p className={text.soft}>
        {n === 0 && translate('Nothing waiting on you. Enjoy it!')}
        {n === 1 && translate('One thing today.')}
        {n > 1 && translate('{n} things, in order.', { n })}
      </p>
      {n > 0 && (
        <ol>
          {items.map((item, place) => {
            // Null for a kind that `dayItemView` does not know; then no row is drawn.
            const view = dayItemView(item, today);
            // Keeps keys apart when titles are equal, as with two replies to the same customer.
            // Kinds without a ticket rely on kind and title.
            const id = 'ticket' in item ? item.ticket.id : '';
            return (
              view && (
                <li key={`${item.kind}${id}${view.title}`} value={place + 1}>
                  <span aria-hidden="true">{place + 1}</span>
                  <div>
                    <b dir="auto">{view.title}</b>
                    <small dir="auto">{view.detail}</small>
                  </div>
                  {view.action && (
                    <ItemAction action={view.action} {...{ onAsk, onOpen, onLeave }} about={view.title} />
                  )}
                </li>
              )
            );
          })}
          {meetings.map((meeting, index) => {
            // Goes on where the items end: after two items the first meeting is number 3. The same
            // number is the list value and the visible figure; the figure is hidden from screen
            // readers, which have the list value.
            const place = items.length + index + 1;
            return (
              <li key={meeting.meetingId} value={place}>
                <span aria-hidden="true">{place}</span>
                <WaitingSummary
                  meeting={meeting}
                  today={today}
                  onHide={(hiding) => void hideMeetingFromDay(meeting.meetingId, hiding)}
                  onLeave={onLeave}
                />
              </li>
            );
          })}
        </ol>
      )}
    </>
  );
}

type ItemActionProps = Pick<YourDayPanelProps, 'onAsk' | 'onOpen' | 'onLeave'> & {
  /**
   * Callers check for an action first, so a thing without one never gets here.
   */
  action: NonNullable<DayItemView['action']>;
  /** Several things have a button of the same name. */
  about: string;
};

/**
 * Picks the element by where the action leads: a router link for `to`, an ordinary link for
 * `href`, a button for the rest.
 */
function ItemAction({ action, about, onAsk, onOpen, onLeave }: ItemActionProps) {
  // Gives both links the look of the small secondary button used below, so the three kinds match
  // in the list.
  const look = buttonLook({ variant: 'secondary', size: 'sm' });
  // Begins with the visible label, so that speaking the label still finds the button, then adds
  // the title: "Open: Ticket #12: Printer".
  const names = { 'aria-label': `${action.label}: ${about}` };
  if ('to' in action) {
    return (
      <Link {...names} to={action.to} className={look} onClick={onLeave}>
        {action.label}
      </Link>
    );
  }
  // Opens in a new tab, so the app stays where it is and `onLeave` is not called.
  if ('href' in action) {
    return (
      <a {...names} href={action.href} target="_blank" rel="noreferrer" className={look}>
        {action.label}
      </a>
    );
  }
  // Only `open` and `ask` are left here; `open` is tested, and the other follows from the type.
  return (
    <Button
      {...names}
      size="sm"
      variant="secondary"
      onClick={() => ('open' in action ? onOpen(action.open) : onAsk(action.ask))}
    >
      {action.label}
    </Button>
  );
}
