import { type RefObject, useEffect, useState } from 'react';
import { expandToWord } from '#shared/texts/whole-words.ts';
import { CUSTOM_WORD_LIMITS } from '#shared/vocabulary/dictation.ts';

/** A word in a text box, and where it stands. */
export type SelectedWord = { box: HTMLTextAreaElement; word: string; start: number; end: number };

/** For what works on the selected word: it stays while somebody goes there by keyboard. */
export const voiceChipMark = { 'data-voice-chip': '' };

/** The word that is selected in the box. While the mouse still selects there is none. */
export function useSelectedWord(box: RefObject<HTMLTextAreaElement | null>): SelectedWord | null {
  const [selected, setSelected] = useState<SelectedWord | null>(null);
  useEffect(() => {
    let isDragging = false;
    const look = () => {
      if (isDragging || document.activeElement?.closest('[data-voice-chip]')) return;
      const next = wordSelectedIn(box.current);
      // The same word stays the same object, so that nothing is drawn anew.
      setSelected((known) =>
        known && next && known.word === next.word && known.box === next.box && known.start === next.start
          ? known
          : next,
      );
    };
    const press = ({ target, pointerType }: PointerEvent) => {
      if (pointerType !== 'mouse' || target !== box.current) return;
      isDragging = true;
      setSelected(null);
    };
    const release = () => {
      if (!isDragging) return;
      isDragging = false;
      // The selection follows the release.
      setTimeout(look);
    };
    // The focus is nowhere yet while it leaves.
    const leave = () => setTimeout(look);
    const ends = new AbortController();
    const onWayDown = { capture: true, signal: ends.signal };
    document.addEventListener('selectionchange', look, { signal: ends.signal });
    document.addEventListener('select', look, onWayDown);
    document.addEventListener('focusout', leave, onWayDown);
    document.addEventListener('pointerdown', press, onWayDown);
    document.addEventListener('pointerup', release, onWayDown);
    document.addEventListener('pointercancel', release, onWayDown);
    return () => ends.abort();
  }, [box]);
  return selected;
}

function wordSelectedIn(box: HTMLTextAreaElement | null): SelectedWord | null {
  if (!box || document.activeElement !== box || box.selectionStart === box.selectionEnd) return null;
  const { start, end } = expandToWord(box.value, box.selectionStart, box.selectionEnd);
  const word = box.value.slice(start, end);
  const isWord = word !== '' && word.length <= CUSTOM_WORD_LIMITS.chars && !word.includes('\n');
  return isWord ? { box, word, start, end } : null;
}
