/*
 * Shows where the sound of a call plays and, where there is a choice, lets people change it.
 * signOf gives the icon and word for the current output and for each choice in the menu alike.
 * SoundOutputPicker then returns a button, plain text or a menu, tested in that order. The button
 * asks the calls store to pick without naming an output, the menu with the id of one.
 */
import { Bluetooth, Car, ChevronDown, Headphones, type LucideIcon, Smartphone, Volume2 } from 'lucide-react';
import type { SoundOutput } from '#shared/vocabulary/calls.ts';
import { type Word, wordKey } from '#shared/words.ts';
import type { PhoneSound } from '#web/foundation/host/phone-calls.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import style from './phone.module.css';

/**
 * A Record over SoundOutput: a new kind does not compile until it has a word and an icon here.
 */
const outputWords: Record<SoundOutput, { word: Word; Icon: LucideIcon }> = {
  earpiece: { word: wordKey('Phone'), Icon: Smartphone },
  speaker: { word: wordKey('Speaker'), Icon: Volume2 },
  bluetooth: { word: wordKey('Bluetooth'), Icon: Bluetooth },
  headphones: { word: wordKey('Headphones'), Icon: Headphones },
  car: { word: wordKey('Car'), Icon: Car },
  other: { word: wordKey('Other'), Icon: Volume2 },
};

/** The phone's own parts are called what they are, everything else by its name. */
function signOf({ kind, name }: Pick<PhoneSound, 'kind' | 'name'>) {
  const { word, Icon } = outputWords[kind];
  const isOwn = kind === 'earpiece' || kind === 'speaker';
  // A bluetooth output named "Buds" reads "Buds", and without a name it reads "Bluetooth". An
  // earpiece reads "Phone" whatever its name is.
  return { icon: <Icon />, word: (!isOwn && name) || translate(word) };
}

/** Where the phone plays the call. */
export function SoundOutputPicker({ output }: { output: PhoneSound }) {
  const { icon, word } = signOf(output);
  const label = translate('Sound: {word}. Choose where it plays', { word });
  const look = { variant: 'ghost', size: 'sm', icon, 'aria-label': label } as const;
  const content = (
    <>
      {word}
      <ChevronDown />
    </>
  );
  // Tested before the choices are counted, so the button shows however short that list is.
  if (output.picker) {
    return (
      <Button {...look} onClick={() => calls.pickOutput()}>
        {content}
      </Button>
    );
  }
  // Up to two choices are told as text only; a third one brings the menu.
  if (output.choices.length <= 2) {
    return (
      <p className={style.output}>
        <span className={text.hidden}>{translate('Sound: ')}</span>
        {icon}
        {word}
      </p>
    );
  }
  return (
    <Menu
      up
      trigger={(attributes) => (
        <Button {...look} {...attributes}>
          {content}
        </Button>
      )}
      items={(close) =>
        output.choices.map((choice) => {
          const its = signOf(choice);
          return (
            <button
              key={choice.id}
              type="button"
              role="menuitem"
              onClick={() => {
                close();
                calls.pickOutput(choice.id);
              }}
            >
              {its.icon}
              {its.word}
            </button>
          );
        })
      }
    />
  );
}
