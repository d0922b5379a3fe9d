import { useEffect, useEffectEvent } from 'react';
import { useStorePart } from '../store.ts';
import { useToast } from '../ui/toasts.tsx';
import { type Dictation, dictationInto, type Speaker } from './dictation.ts';

/**
 * Shows a dictation for as long as its component lives. The words go to the handlers of that moment: nothing that changes
 * meanwhile ends the recording.
 */
export function useDictationRecorder(
  dictation: Dictation,
  { onText, onLateText, polish }: Omit<Speaker, 'toast'>,
): void {
  const toast = useToast();
  const take = useEffectEvent((spoken: string) => onText(spoken));
  const takeLate = useEffectEvent((spoken: string) => onLateText?.(spoken));
  const refine = useEffectEvent((spoken: string) => polish?.(spoken));
  useEffect(
    () =>
      dictation.showIn({
        onText: (spoken) => take(spoken),
        onLateText: (spoken) => takeLate(spoken),
        polish: (spoken) => refine(spoken),
        toast,
      }),
    [dictation, toast],
  );
}

/** Somebody speaks into the text, or what they said is being written down. */
export const useIsDictating = (place: object): boolean =>
  useStorePart(dictationInto(place).state, ({ is }) => is !== 'idle');
