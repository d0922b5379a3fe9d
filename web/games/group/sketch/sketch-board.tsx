/*
 * Shows a drawing round to whoever draws, whoever guesses and whoever looks on. Who sees what
 * follows mostly from `word`: with it one gets the pen tools, without it a hint and, for players,
 * a form to guess with. The chosen colour and width are React state, while the lines themselves
 * stay in a pen object that sends them in batches through `send`. `Paper` joins that pen with the
 * strokes of the game. The feed, those who got it and the rounds played come straight from `view`.
 */
import { useState } from 'react';
import {
  gameTextLimits,
  type SketchColourKey,
  type SketchWidthKey,
  sketchColourKeys,
  sketchWidthKeys,
} from '#shared/vocabulary/games.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { AnswerForm } from '../answer-form.tsx';
import { type BoardProps, nameOf, youOrName } from '../board-props.ts';
import { TimeLeft } from '../kinds/race-parts.tsx';
import { Paper } from './paper.tsx';
import { createPen } from './pen.ts';
import { sketchColours, sketchWidths } from './pens.ts';
import style from './sketch.module.css';

type Look = { c: SketchColourKey; w: SketchWidthKey };

/** One draws a secret word, the others guess. */
export function SketchBoard({ view, me, canMove, isOver, left, names, send }: BoardProps<'sketch'>) {
  const { word, hint, drawer, endsAt, strokes, guessed, feed, history } = view;
  const [look, setLook] = useState<Look>({ c: 'k', w: 2 });
  // Made in the state's initialiser, so that one pen lasts as long as the board does. A new one at
  // each render would lose the strokes that haven't reached the game.
  const [pen] = useState(() => createPen((batch) => send({ type: 'stroke', strokes: batch })));
  // With no end set the clock doesn't count, and `left` is ignored. With one set, everything stops
  // at 0, even before a new `view` says that the round is over.
  const isOn = canMove && (endsAt === null || left > 0);
  // Decides both whether the paper takes the pointer and whether the pen tools are there.
  const canDraw = isOn && word !== null;
  // Doesn't ask for `isOn`: when time is up or nobody draws, the form stays where it is and rests,
  // instead of going away and coming back with the next round.
  const isGuesser = me !== null && canMove && word === null;
  // Whoever has guessed it gets a message in place of the form for the remainder of the round.
  const hasGuessed = me !== null && guessed.includes(me);
  // For the drawer, the feed and the history, where a player may read of themselves. The line of
  // those who got it uses `nameOf` instead.
  const name = (id: string) => youOrName({ names, me }, id);

  function clear() {
    // The pen is emptied first, so strokes still in its queue are not sent after the clearing and
    // don't turn up again. A batch already on its way is no longer kept by the pen when it
    // arrives.
    pen.clear();
    void send({ type: 'clear' });
  }
  return (
    <div className={style.board}>
      {!isOver && (
        <header className={style.head}>
          {word === null ? (
            <div>
              <p className={style.word} aria-label={hint ? translate('Word {hint}', { hint }) : undefined}>
                {hint ?? translate('Waiting for the next round')}
              </p>
              <p className={style.drawer}>
                {drawer === null
                  ? translate('Between rounds')
                  : translate('{name} is drawing', { name: name(drawer) })}
              </p>
            </div>
          ) : (
            <p className={style.word} aria-label={translate('Draw {word}', { word })}>
              {translate('Draw: {word}', { word })}
            </p>
          )}
          {endsAt !== null && <TimeLeft left={left} />}
        </header>
      )}
      <Paper strokes={strokes} pen={pen} look={look} canDraw={canDraw} />
      <div className={isOver ? undefined : style.tools}>
        {canDraw && <PenBox look={look} onChange={setLook} onClear={clear} />}
        {isGuesser && !hasGuessed && (
          <AnswerForm
            label={translate('Your guess')}
            button={translate('Guess')}
            maxLength={gameTextLimits.guess}
            isResting={!isOn || drawer === null}
            isReady={(text) => text !== ''}
            onSend={(text) => send({ type: 'guess', text })}
          />
        )}
        {hasGuessed && <p className={style.got}>{translate('You got it. Wait for the next round.')}</p>}
      </div>
      <div className={style.feed}>
        <div role="log" aria-live="polite">
          {feed.map(({ id, text }, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- lines only follow
            <p key={place} dir="auto">
              <b>{name(id)}</b>: {text}
            </p>
          ))}
        </div>
      </div>
      <p className={style.got}>
        {guessed.length > 0 &&
          translate('Got it: {names}', { names: withCommas(guessed.map((id) => nameOf(names, id))) })}
      </p>
      {history.length > 0 && (
        <ul className={classes(style.history, !isOver && style.held)}>
          {history.map(({ drawer, word, guessed: count }) => (
            <li key={word}>
              {translate('{name} drew {word}: {count} guessed', { name: name(drawer), word, count })}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

/**
 * `onChange` gets a whole look, not just the part that changed.
 */
type PenBoxProps = { look: Look; onChange: (look: Look) => void; onClear: () => void };

/**
 * Holds no state: the pressed button is found by comparing with `look`. Each button copies `look`
 * and replaces one half, so choosing red with a thick pen leaves it thick.
 */
const PenBox = ({ look, onChange, onClear }: PenBoxProps) => (
  <div role="group" aria-label={translate('Pen')} className={style.pen}>
    {sketchColourKeys.map((c) => {
      // A swatch shows only its colour, so its name has to come from the title and the label.
      const name = translate(sketchColours[c].name);
      return (
        <button
          key={c}
          type="button"
          title={name}
          aria-label={name}
          aria-pressed={look.c === c}
          className={style.swatch}
          style={{ color: sketchColours[c].colour }}
          onClick={() => onChange({ ...look, c })}
        />
      );
    })}
    <span className={controls.segments}>
      {sketchWidthKeys.map((w) => (
        <button key={w} type="button" aria-pressed={look.w === w} onClick={() => onChange({ ...look, w })}>
          {translate(sketchWidths[w].name)}
        </button>
      ))}
    </span>
    <Button variant="ghost" size="sm" onClick={onClear}>
      {translate('Clear')}
    </Button>
  </div>
);
