import { Fragment } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import type { Climb } from './climb.ts';
import style from './daily.module.css';

/** The steps so far, and how many there are still to come: the ladder has its height from the beginning. */
export function LadderPath({ climb, refused }: { climb: Climb; refused: number | null }) {
  const { from, to, par, steps, gap } = climb;
  const words = [from, ...steps];
  const isThere = steps.at(-1) === to;
  const ahead = Math.max(isThere ? 0 : 1, par - steps.length - (gap === null ? 0 : 1));
  return (
    <div className={style.ladder} dir="ltr">
      <p>
        <span dir="auto">{translate('Path:')}</span>{' '}
        {words.map((word, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- one may come by the same word twice
          <Fragment key={place}>
            {gap !== null && place === gap + 1 && <i />}
            <span className={classes(style.rung, place - 1 === refused && style.refused)}>
              <Word word={word} before={words[place - 1]} />
              {place - 1 === refused && <small> {translate('(not accepted)')}</small>}
            </span>{' '}
          </Fragment>
        ))}
      </p>
      <p aria-hidden="true">
        {Array.from({ length: ahead }, (_, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- they are all alike
          <span key={place} className={classes(style.rung, style.ahead)}>
            {place === ahead - 1 && !isThere && to}
          </span>
        ))}
      </p>
    </div>
  );
}

/** What changed stands out. */
const Word = ({ word, before }: { word: string; before: string | undefined }) =>
  Array.from(word, (letter, place) =>
    before === undefined || letter === before[place] ? letter : <b key={place}>{letter}</b>,
  );
