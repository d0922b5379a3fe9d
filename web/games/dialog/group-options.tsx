/*
 * Renders the one setting that a group game may have, as a group of radio buttons. It keeps no
 * state: the value comes in with `options`, and a choice goes out through `onChange` as a whole
 * new options object that replaces the old one.
 */
import { useId } from 'react';
import type { GroupGameOptions } from '#shared/rules/games.ts';
import { cagesSizes, type GroupGameKind, placeDifficulties, triviaSets } from '#shared/vocabulary/games.ts';
import { wordKey } from '#shared/words.ts';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { difficultyNames } from '../group/group-words.ts';

/**
 * Keys for `translate`, which is called when the choices are drawn.
 */
const setNames = { general: wordKey('General'), vavado: wordKey('Vavado'), both: wordKey('Both') };

type GroupOptionsProps = {
  kind: GroupGameKind;
  options: GroupGameOptions;
  onChange: (options: GroupGameOptions) => void;
};

/** What one chooses of a group game before it is posted. Most have nothing. */
export function GroupOptions({ kind, options, onChange }: GroupOptionsProps) {
  // Ties the radio buttons together as one group, apart from other groups on the page.
  const name = useId();
  if (kind === 'place') {
    return (
      <RadioChoices
        legend={translate('Difficulty')}
        name={name}
        value={options.difficulty ?? 'easy'}
        onChange={(difficulty) => onChange({ difficulty })}
        options={placeDifficulties.map((value) => ({ value, label: translate(difficultyNames[value]) }))}
      />
    );
  }
  // Radio values are strings, but the size is a number. Choosing "4" looks up the entry of
  // `cagesSizes` whose text is "4" and passes on the number 4.
  if (kind === 'cages') {
    return (
      <RadioChoices
        legend={translate('Size')}
        name={name}
        value={String(options.size ?? 4)}
        onChange={(chosen) => onChange({ size: cagesSizes.find((size) => String(size) === chosen) })}
        options={cagesSizes.map((size) => ({ value: String(size), label: size }))}
      />
    );
  }
  if (kind === 'trivia') {
    return (
      <RadioChoices
        legend={translate('Questions')}
        name={name}
        value={options.set ?? 'general'}
        onChange={(set) => onChange({ set })}
        options={triviaSets.map((value) => ({ value, label: translate(setNames[value]) }))}
      />
    );
  }
  return null;
}
