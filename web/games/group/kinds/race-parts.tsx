/** What the races share: the clock, the found words, how far the others are. */
import type { FoundWord } from '#shared/records/group-games.ts';
import { minutesText } from '#web/foundation/countdown.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { type BoardProps, youOrName } from '../board-props.ts';
import { pointsText } from '../group-words.ts';
import style from './race.module.css';

/**
 * Live announcements are off, as a clock that changes all the time would otherwise keep
 * interrupting a screen reader.
 */
export const TimeLeft = ({ left }: { left: number }) => (
  <span role="timer" aria-live="off" className={style.time}>
    {translate('Time left {time}', { time: minutesText(left) })}
  </span>
);

/** With its name apart: once the race is over it says so. */
export const RaceClock = ({ left, isOver }: { left: number; isOver: boolean }) => (
  <span role="timer" aria-live="off" aria-label={translate('Time left')} className={style.time}>
    {isOver ? translate('Time is up') : minutesText(left)}
  </span>
);

/**
 * The word itself is the key, so the list must not hold the same word twice. The count is simply
 * the length of that list.
 */
export const YourWords = ({ words }: { words: readonly string[] }) => (
  <div className={style.words}>
    <ul aria-label={translate('Your words')}>
      {words.map((word) => (
        <li key={word} className={style.found}>
          {word}
        </li>
      ))}
    </ul>
    <p>{translate('Your words: {count}', { count: words.length })}</p>
  </div>
);

/**
 * Picked from the props of one game, but just the two fields that `youOrName` needs to turn an id
 * into a name or "you".
 */
type Names = Pick<BoardProps<'grid'>, 'names' | 'me'>;

/**
 * The rest pattern gathers `names` and `me` into one object, which is then handed to `youOrName`
 * whole. One word has a sentence of its own, and 0 goes with the plural one.
 */
export const OthersWords = ({
  counts,
  ...names
}: Names & { counts: readonly { id: string; n: number }[] }) => (
  <ul aria-label={translate("Others' progress")} className={style.others}>
    {counts.map(({ id, n: count }) => (
      <li key={id}>
        <b dir="auto">{youOrName(names, id)}</b>{' '}
        {count === 1 ? translate('One word') : translate('{count} words', { count })}
      </li>
    ))}
  </ul>
);

/**
 * A missing `shared` counts as false, so a word is worth its points unless marked otherwise.
 */
type Result = { id: string; words: (FoundWord & { shared?: boolean })[] };

/**
 * The total adds up the points of all words without looking at `shared`: 3, 0 and 1 make 4. It
 * therefore relies on shared words arriving with 0 points, as their title says. A player without
 * words gets a total of 0, since the sum starts there.
 */
export const WordResults = ({ results, ...names }: Names & { results: readonly Result[] }) => (
  <ul aria-label={translate('Results')} className={style.results}>
    {results.map(({ id, words }) => (
      <li key={id}>
        <b dir="auto">{youOrName(names, id)}</b>:{' '}
        {pointsText(words.reduce((sum, { points }) => sum + points, 0))}
        <ul>
          {words.map(({ word, points, shared = false }) => (
            <li
              key={word}
              title={shared ? translate('Found by someone else too, so no points') : pointsText(points)}
              className={classes(style.worth, shared && style.shared)}
            >
              {word} {points}
            </li>
          ))}
        </ul>
      </li>
    ))}
  </ul>
);
