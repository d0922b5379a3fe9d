/*
 * Offers the words of the last dictation that still stand in a text box, and swaps a misheard one
 * for its right spelling. The outer component decides whether there is anything to offer, and the
 * inner one keeps what is open, chosen and just done. Choosing a word opens a form that saves it
 * first and then calls back into `fix`. That edits the box and afterwards the heard text, so both
 * carry the same correction.
 */
import { ChevronUp, SpellCheck, X } from 'lucide-react';
import { useDeferredValue, useEffect, useEffectEvent, useState } from 'react';
import { heardWords, replaceHeardWord, wordsStillIn } from '#shared/texts/whole-words.ts';
import { editBox } from '../compose/edit-box.ts';
import { keepFocusProps } from '../compose/keep-focus.ts';
import { useStorePart } from '../store.ts';
import { Button, IconButton } from '../ui/button.tsx';
import { translate } from '../words.ts';
import style from './dictation.module.css';
import { type FixedWord, FixWordForm } from './fix-word-form.tsx';
import type { HeardText, WrittenText } from './written-text.ts';

const DONE_MS = 4000;

type FixVoiceWordPanelProps = { heard: HeardText; text: WrittenText };

/** Under a text box, after a dictation: puts right what Voice misheard, there and from now on. */
export function FixVoiceWordPanel({ heard, text }: FixVoiceWordPanelProps) {
  const isBlank = useStorePart(text.store, ({ text: written }) => written.trim() === '');
  // An effect event sees the latest `heard.clear` without being a dependency, so the effect runs
  // when the blankness changes and not whenever that function does.
  const forget = useEffectEvent(heard.clear);
  useEffect(() => {
    if (isBlank) forget();
  }, [isBlank]);
  // The effect clears the heard text only after a render, so a blank box has to hide the panel
  // here as well.
  if (heard.text === null || isBlank) return null;
  return <Panel {...{ heard, text }} heardText={heard.text} />;
}

function Panel({ heard, heardText, text }: FixVoiceWordPanelProps & { heardText: string }) {
  const [isOpen, setOpen] = useState(false);
  const [chosen, setChosen] = useState<string | null>(null);
  const [done, setDone] = useState('');
  const [seen, setSeen] = useState(heardText);
  // Setting state while rendering makes React start over before it shows anything, so a word
  // chosen from an earlier dictation does not appear with a new one.
  if (seen !== heardText) {
    setSeen(heardText);
    setChosen(null);
  }
  // A new message replaces the running timer, and so does closing the panel, through the cleanup.
  useEffect(() => {
    if (!done) return undefined;
    const timer = setTimeout(() => setDone(''), DONE_MS);
    return () => clearTimeout(timer);
  }, [done]);
  // Letters come first: there can be hundreds of words to look for.
  const written = useDeferredValue(useStorePart(text.store, (now) => now.text));
  const words = wordsStillIn(written, heardWords(heardText));
  // With the last word fixed there may be none left to offer. The panel stays while the message
  // stands, or it would vanish before anyone could read it.
  if (words.length === 0 && !done) return null;

  function fix({ right, sound, message }: FixedWord) {
    const heardWord = chosen;
    const box = text.box.current;
    if (heardWord === null || !box) return;
    editBox(box, (old, _, caret) => {
      const fixed = replaceHeardWord(old, heardWord, sound, right);
      // The caret moves by the change in length. If 'jon' becomes 'John' in 'I met jon today', a
      // caret at the end goes from 15 to 16. A text that shrinks by more than the caret's place
      // gives 0.
      const place = Math.max(0, caret + fixed.length - old.length);
      return { text: fixed, start: place, end: place };
    });
    // Without the same replacement here, the heard words would still hold the old spelling and not
    // the corrected one.
    heard.set(replaceHeardWord(heardText, heardWord, sound, right));
    setChosen(null);
    setDone(message);
  }
  const hint = translate('Voice wrote this. Wrong word? Tap it to fix it and teach Voice.');
  const closeButton = (
    <IconButton {...keepFocusProps} size="sm" label={translate('Close')} icon={<X />} onClick={heard.clear} />
  );
  if (!isOpen) {
    return (
      <div className={style.fix}>
        <Button
          {...keepFocusProps}
          variant="ghost"
          size="sm"
          icon={<SpellCheck />}
          title={hint}
          aria-expanded={false}
          onClick={() => setOpen(true)}
        >
          {translate('Fix a word')}
        </Button>
        {closeButton}
      </div>
    );
  }
  return (
    <div role="group" aria-label={translate('Fix a word Voice wrote')} className={style.panel}>
      <header>
        <p>{hint}</p>
        <IconButton
          {...keepFocusProps}
          size="sm"
          label={translate('Hide the words')}
          icon={<ChevronUp />}
          onClick={() => {
            setOpen(false);
            // The choice goes too, so opening the words again starts without a form.
            setChosen(null);
          }}
        />
        {closeButton}
      </header>
      <div className={style.offered}>
        {words.map((word) => (
          <button
            {...keepFocusProps}
            key={word}
            type="button"
            dir="auto"
            aria-pressed={word === chosen}
            onClick={() => setChosen(word === chosen ? null : word)}
          >
            {word}
          </button>
        ))}
      </div>
      <p role="status" className={style.done} hidden={!done}>
        {done}
      </p>
      {chosen !== null && (
        <FixWordForm key={chosen} word={chosen} onCancel={() => setChosen(null)} onFixed={fix} />
      )}
    </div>
  );
}
