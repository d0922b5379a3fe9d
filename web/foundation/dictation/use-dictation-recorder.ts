import { useEffect, useEffectEvent } from 'react';
import { useStorePart } from '../store.ts';
import { useToast } from '../ui/toasts.tsx';
import { type Dictation, dictationInto, type Speaker } from './dictation.ts';

/** Shows a dictation for as long as its component lives. The words go to the handlers of that moment. */
export function useDictationRecorder(
  dictation: Dictation,
  { onText, onLateText, polish }: Omit<Speaker, 'toast'>,
): void {
  const toast = useToast();
  const now = useEffectEvent((): Speaker => ({ onText, onLateText, polish, toast }));
  // Whatever else changes meanwhile, such as how people like their words polished, ends no recording.
  useEffect(() => dictation.showIn(() => now()), [dictation]);
}

/** Somebody speaks into the text, or what they said is being written down. */
export const useIsDictating = (place: object): boolean =>
  useStorePart(dictationInto(place).state, ({ is }) => is !== 'idle');
