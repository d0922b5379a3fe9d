/*
 * Draws a word race on a square of letters, where a word is made by tapping tiles or by typing.
 * The tapped path is the only local state, and `pathAfter` decides whether a tap adds a step,
 * takes the last one back or changes nothing. The letters of that path are also handed to the
 * answer form, and sending a word empties the path. Results in the view switch the tiles off and
 * replace the others' word counts.
 */
import { useState } from 'react';
import { walkByArrow } from '#web/foundation/compose/walk-by-arrow.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { AnswerForm } from '../answer-form.tsx';
import type { BoardProps } from '../board-props.ts';
import { pathAfter } from './letter-path.ts';
import style from './race.module.css';
import { OthersWords, RaceClock, WordResults, YourWords } from './race-parts.tsx';

/** Words from letters that touch each other, tapped or typed. */
export function LetterGridBoard({ view, me, canMove, left, names, send }: BoardProps<'grid'>) {
  const { letters, endsAt, mine, counts, results } = view;
  // Holds places in the grid in the order they were tapped, not letters, since the same letter may
  // stand on two tiles. `pathAfter` reads them as places in rows of four, so `letters` has to be
  // laid out that way: tiles 3 and 6 touch, while 3 and 4 are on different rows at opposite ends.
  const [path, setPath] = useState<readonly number[]>([]);
  // The time left plays no part here: the tiles stay on until results arrive, `canMove` turns
  // false or the end time is gone.
  const isOn = canMove && !results && endsAt !== null;
  // An empty path gives an empty string, which hides the clear button and shows that nothing is
  // tapped yet.
  const tapped = path.map((tile) => letters[tile]).join('');
  return (
    <div className={style.race}>
      {(endsAt !== null || results) && (
        <p className={style.head}>
          {!results && <span className={style.hint}>{translate('Find words of three or more letters')}</span>}
          <RaceClock left={left} isOver={results !== null} />
        </p>
      )}
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- the keys are those of its buttons */}
      <div
        role="group"
        aria-label={translate('Letter grid')}
        dir="ltr"
        className={classes(style.tiles, style.square)}
        {...walkByArrow}
      >
        {letters.map((letter, tile) => {
          // `indexOf` gives -1 for a tile outside the path, so 0 means not tapped and anything
          // above is its step. With the path [3, 7], tile 7 is step 2.
          const step = path.indexOf(tile) + 1;
          const n = tile + 1;
          return (
            <button
              // oxlint-disable-next-line react/no-array-index-key -- a tile is known by its place
              key={tile}
              type="button"
              aria-pressed={step > 0}
              aria-label={
                step > 0
                  ? translate('Tile {n}, {letter}, step {step} of your word', { n, letter, step })
                  : translate('Tile {n}, {letter}', { n, letter })
              }
              disabled={!isOn}
              className={style.tile}
              onClick={() => setPath(pathAfter(path, tile))}
            >
              {letter}
            </button>
          );
        })}
      </div>
      {isOn && (
        <>
          <p className={style.row}>
            <span className={style.hint}>
              {tapped
                ? translate('Tapped: {letters}', { letters: tapped.toUpperCase() })
                : translate('Tapped: none yet')}
            </span>
            {tapped && (
              <Button variant="ghost" size="sm" onClick={() => setPath([])}>
                {translate('Clear tiles')}
              </Button>
            )}
          </p>
          <AnswerForm
            label={translate('Type a word')}
            placeholder={translate('Or type a word')}
            button={translate('Add')}
            maxLength={16}
            otherwise={tapped}
            isReady={(word) => word.length >= 3}
            onSend={(word) => {
              // The path is emptied before the answer to `send` is known, so a word that is turned
              // down does not bring its tiles back. The promise goes back to the form, and lower
              // case makes tapped and typed words arrive alike.
              setPath([]);
              return send({ type: 'word', word: word.toLowerCase() });
            }}
          />
        </>
      )}
      {me !== null && <YourWords words={mine} />}
      {results ? (
        <WordResults results={results} names={names} me={me} />
      ) : (
        <OthersWords counts={counts} names={names} me={me} />
      )}
    </div>
  );
}
