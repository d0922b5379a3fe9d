/*
 * Edits the daily quiet hours, the days they start on, and whether urgent messages still come
 * through. Times are kept as minutes since midnight and days as bits of one number, so the helpers
 * translate between those and what the inputs show. Edits to the hours or days go through
 * `changeHours`, which adds the time zone they are meant in; the urgent tick calls `change`
 * directly, as it depends on no zone.
 */
import { type Word, wordKey } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import { ownTimeZone } from '#web/foundation/time-zones.ts';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { Tick } from './choices.tsx';
import { Section } from './section.tsx';
import style from './settings.module.css';
import type { SettingsController } from './use-notification-settings.ts';

/** From Monday, as bits count them. */
const DAYS: readonly [short: Word, long: Word][] = [
  [wordKey('Mon'), wordKey('Monday')],
  [wordKey('Tue'), wordKey('Tuesday')],
  [wordKey('Wed'), wordKey('Wednesday')],
  [wordKey('Thu'), wordKey('Thursday')],
  [wordKey('Fri'), wordKey('Friday')],
  [wordKey('Sat'), wordKey('Saturday')],
  [wordKey('Sun'), wordKey('Sunday')],
];

const twoDigits = (count: number) => String(count).padStart(2, '0');
/**
 * Turns minutes since midnight into the 'HH:MM' a time input expects: 425 is 7 hours and 5
 * minutes, so '07:05'. Without the padding the input would reject the value and show empty.
 */
const clockText = (minutes: number) => `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;

/** Nothing for a field that was cleared. */
function minutesOf(clock: string): number | undefined {
  // '22:30' gives 22 * 60 + 30 = 1350. A cleared field is '', which splits into a single part: the
  // hours become 0 but the minutes are missing, hence undefined and not midnight.
  const [hours, minutes] = clock.split(':').map(Number);
  return hours === undefined || minutes === undefined ? undefined : hours * 60 + minutes;
}

export function QuietHoursSection({ value, change }: SettingsController) {
  // `quietDays` has one bit for each day, at the day's index in `DAYS`: Monday is 1, Saturday 32,
  // Sunday 64, so a weekend is 96. A checkbox flips its own bit with XOR and leaves the rest: 96 ^
  // 32 = 64 drops Saturday and keeps Sunday.
  const { quiet, quietFrom, quietTo, quietDays, urgentThrough } = value;
  // Each edit also moves the hours to the zone this device is in now. If the device can't name
  // one, the saved zone stays.
  const changeHours = (
    chosen: Partial<Pick<typeof value, 'quiet' | 'quietFrom' | 'quietTo' | 'quietDays'>>,
  ) => change({ ...chosen, timeZone: ownTimeZone() || value.timeZone });
  const changeTime = (end: 'quietFrom' | 'quietTo') => (clock: string) => {
    const minutes = minutesOf(clock);
    // Compared with undefined because midnight is 0, a valid time that a plain truth test would
    // drop. A cleared field saves nothing.
    if (minutes !== undefined) changeHours({ [end]: minutes });
  };
  return (
    <Section title={translate('Quiet hours')}>
      <Tick
        label={translate('No notifications at these times')}
        hint={translate('Every day at night, or your weekends. Everything still waits in My Work.')}
        checked={quiet}
        onChange={(isOn) => changeHours({ quiet: isOn })}
      />
      {quiet && (
        <>
          <div className={panel.two}>
            <TextField
              type="time"
              label={translate('Quiet from')}
              value={clockText(quietFrom)}
              onChange={({ target }) => changeTime('quietFrom')(target.value)}
            />
            <TextField
              type="time"
              label={translate('Quiet until')}
              value={clockText(quietTo)}
              onChange={({ target }) => changeTime('quietTo')(target.value)}
            />
          </div>
          <fieldset className={style.days}>
            <legend>{translate('Starting on')}</legend>
            {DAYS.map(([short, long], day) => (
              <label key={short}>
                <input
                  type="checkbox"
                  aria-label={translate(long)}
                  checked={(quietDays & (1 << day)) !== 0}
                  onChange={() => changeHours({ quietDays: quietDays ^ (1 << day) })}
                />
                <span aria-hidden="true">{translate(short)}</span>
              </label>
            ))}
          </fieldset>
          <p role="status" className={style.summary}>
            {summaryOf(quietFrom, quietTo)}
            <ZoneText zone={value.timeZone ?? ownTimeZone()} />
          </p>
        </>
      )}
      <Tick
        label={translate('Urgent messages come through')}
        hint={translate(
          'A message someone marked urgent still reaches you in quiet hours and while notifications are paused. On an iPhone it is Time Sensitive: it comes through a Focus you let Time Sensitive notifications through.',
        )}
        checked={urgentThrough ?? true}
        onChange={(isOn) => change({ urgentThrough: isOn })}
      />
    </Section>
  );
}

function summaryOf(quietFrom: number, quietTo: number): string {
  const times = { from: clockText(quietFrom), until: clockText(quietTo) };
  // Must come before the comparison below, which would word equal times as an ordinary span. After
  // it, a start later than the end means the span crosses midnight: 1320 to 425 reads 22:00 until
  // 07:05 the next morning.
  if (quietFrom === quietTo) return translate('Choose a start and an end that differ.');
  return quietFrom > quietTo
    ? translate('From {from} until {until} the next morning.', times)
    : translate('From {from} until {until}.', times);
}

/**
 * Renders nothing without a zone. Underscores are replaced for display only, so 'America/New_York'
 * reads 'America/New York'; the saved name keeps them. The text's leading space parts it from the
 * summary before it.
 */
const ZoneText = ({ zone }: { zone: string | undefined }) =>
  zone && translate(' In {zone} time.', { zone: zone.replaceAll('_', ' ') });
