/*
 * Lets a player put a code together by choosing a colour and then pressing the slots it should go
 * into. Slots and chosen colour live in one state that is tied to the stage. The send button
 * passes the colours on in slot order, and Clear empties the slots but keeps the chosen colour.
 */
import { codeColours } from '#shared/vocabulary/games.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { GameButton } from '../card/game-button.tsx';
import { useBegun } from './begun.ts';
import style from './code-crack-board.module.css';
import { colourWords, Peg } from './peg.tsx';

/**
 * Colours are indexes into codeColours. Index 0 is a real colour, so emptiness has to be tested
 * against null and not by truthiness.
 */
type Entry = { slots: readonly (number | null)[]; chosen: number | null };
/**
 * With chosen still null, pressing a slot writes null into it, which leaves it empty.
 */
const empty: Entry = { slots: [null, null, null, null], chosen: null };

type CodeEntryProps = {
  /** What it is for. The pegs stay until that has arrived: the next code is another stage. */
  stage: string;
  label: string;
  busy: boolean;
  onSubmit: (code: number[]) => void;
};

export function CodeEntry({ stage, label, busy, onSubmit }: CodeEntryProps) {
  const [{ slots, chosen }, set] = useBegun(stage, empty);
  // Drops the empty slots: [2, null, 0, 1] becomes [2, 0, 1], and 3 < 4 marks the send button as
  // not yet ready.
  const code = slots.filter((colour) => colour !== null);
  const wordOf = (colour: number | null) => {
    const name = colour === null ? undefined : codeColours[colour];
    return name ? translate(colourWords[name]) : translate('empty');
  };
  // The slot and colour buttons carry aria-disabled, which doesn't stop clicks, so their handlers
  // test busy themselves.
  return (
    <div className={classes(style.entry, busy && style.sent)}>
      <div role="group" aria-label={translate('Code slots')} className={style.slots}>
        {slots.map((colour, place) => (
          <button
            // oxlint-disable-next-line react/no-array-index-key -- a slot is known by its place
            key={place}
            type="button"
            aria-label={translate('Slot {n}, {colour}', { n: place + 1, colour: wordOf(colour) })}
            aria-disabled={busy || undefined}
            onClick={() => !busy && set({ chosen, slots: slots.with(place, chosen) })}
          >
            {colour !== null && <Peg colour={colour} isNamed />}
          </button>
        ))}
      </div>
      <div role="group" aria-label={translate('Colours')} className={style.colours}>
        {codeColours.map((name, colour) => (
          <button
            key={name}
            type="button"
            aria-pressed={chosen === colour}
            aria-disabled={busy || undefined}
            onClick={() => !busy && set({ slots, chosen: colour })}
          >
            <Peg colour={colour} isNamed />
            {translate(colourWords[name])}
          </button>
        ))}
      </div>
      <div className={style.send}>
        <GameButton off={busy} notYet={code.length < slots.length} onClick={() => onSubmit(code)}>
          {label}
        </GameButton>
        <GameButton variant="ghost" off={busy} onClick={() => set({ ...empty, chosen })}>
          {translate('Clear')}
        </GameButton>
      </div>
    </div>
  );
}
