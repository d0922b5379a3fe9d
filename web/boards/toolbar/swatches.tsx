/*
 * Draws a row of colour buttons for ink or for notes and reports the one that was pressed. The
 * caller owns the choice and says how a colour is painted, while the names come from one table
 * here, used for both the tooltip and the label.
 */
import type { CSSProperties } from 'react';
import type { InkColour, NoteColour } from '#shared/vocabulary/boards.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';
import style from './swatches.module.css';

/**
 * Ink colours are keyed by their hex value and note colours by a word, so both kinds fit in one
 * table. The `Record` type makes a colour without a name a compile error.
 */
const COLOUR_NAMES: Record<InkColour | NoteColour, Word> = {
  '#111111': wordKey('Black'),
  '#e11d48': wordKey('Red'),
  '#2563eb': wordKey('Blue'),
  '#16a34a': wordKey('Green'),
  '#f59e0b': wordKey('Amber'),
  '#7c3aed': wordKey('Violet'),
  '#ffffff': wordKey('White'),
  yellow: wordKey('Yellow'),
  pink: wordKey('Pink'),
  green: wordKey('Green'),
  blue: wordKey('Blue'),
  orange: wordKey('Orange'),
  purple: wordKey('Purple'),
  white: wordKey('White'),
  grey: wordKey('Grey'),
};

/** Colours to choose from, each named. */
export function Swatches<Colour extends InkColour | NoteColour>({
  label,
  colours,
  chosen,
  paint,
  onChoose,
  className,
}: {
  label: string;
  colours: readonly Colour[];
  chosen: Colour;
  /**
   * Gives the CSS colour for the `--swatch` property. Ink colours can be passed through as they
   * are, but a note colour is a name and needs its fill looked up.
   */
  paint: (colour: Colour) => string;
  onChoose: (colour: Colour) => void;
  className?: string | undefined;
}) {
  return (
    <div role="group" aria-label={label} className={className}>
      {colours.map((colour) => (
        <button
          key={colour}
          type="button"
          className={style.swatch}
          style={{ '--swatch': paint(colour) } as CSSProperties}
          title={translate(COLOUR_NAMES[colour])}
          aria-label={translate(COLOUR_NAMES[colour])}
          aria-pressed={colour === chosen}
          onClick={() => onChoose(colour)}
        />
      ))}
    </div>
  );
}
