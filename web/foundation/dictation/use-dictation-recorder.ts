import { useEffect, useEffectEvent } from 'react';
import { useStorePart } from '../store.ts';
import { useToast } from '../ui/toasts.tsx';
import { type Dictation, dictationInto, type Polished, type Speaker } from './dictation.ts';

/** Shows a dictation for as long as its component lives. The words go to the handlers of that moment. */
export function useDictationRecorder(
  dictation: Dictation,
  { onText, onLateText, polish }: Omit<Speaker, 'toast'>,
): void {
  const toast = useToast();
  const take = useEffectEvent((spoken: string) => onText(spoken));
  const takeLate = useEffectEvent((spoken: string) => onLateText?.(spoken));
  const refine = useEffectEvent(
    async (spoken: string): Promise<Polished> => (polish ? polish(spoken) : { text: spoken }),
  );
  const refines = polish !== undefined;
  useEffect(
    () =>
      dictation.showIn({
        onText: (spoken) => take(spoken),
        onLateText: (spoken) => takeLate(spoken),
        polish: refines ? (spoken) => refine(spoken) : undefined,
        toast,
      }),
    [dictation, refines, toast],
  );
}

/** Somebody speaks into the text, or what they said is being written down. */
export const useIsDictating = (place: object): boolean =>
  useStorePart(dictationInto(place).state, ({ is }) => is !== 'idle');
