import { translate, withCommas } from '#web/foundation/words.ts';
import { AnswerForm } from '../answer-form.tsx';
import type { BoardProps } from '../board-props.ts';
import style from './race.module.css';
import { OthersWords, RaceClock, WordResults, YourWords } from './race-parts.tsx';

/** As many words from seven letters as one can find. */
export function AnagramBoard({ view, me, canMove, left, names, send }: BoardProps<'anagram'>) {
  const { endsAt, mine, counts, results } = view;
  const letters = Array.from(view.letters);
  const isOn = canMove && !results && endsAt !== null;
  return (
    <div className={style.race}>
      <p className={style.head}>
        {!results && (
          <span className={style.hint}>{translate('Make words of three or more letters from these')}</span>
        )}
        <RaceClock left={left} isOver={results !== null} />
      </p>
      <div
        role="group"
        aria-label={translate('Letters: {letters}', { letters: withCommas(letters) })}
        dir="ltr"
        className={style.tiles}
      >
        {letters.map((letter, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- the same letter may come twice
          <span key={place} className={style.tile}>
            {letter}
          </span>
        ))}
      </div>
      {isOn && (
        <AnswerForm
          label={translate('Type a word')}
          placeholder={translate('Type a word')}
          button={translate('Add')}
          maxLength={16}
          isReady={(word) => word.length >= 3}
          onSend={(word) => send({ type: 'word', word: word.toLowerCase() })}
        />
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
