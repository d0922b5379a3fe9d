import { useMutation } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { VavadoSettingsChange } from '#shared/rules/vavado-settings.ts';
import { changeSettings, vavadoSettingsQuery } from './queries.ts';
import { showAnswer } from './query-cache.ts';
import { useToast } from './ui/toasts.tsx';
import { translate } from './words.ts';

/**
 * Saves each choice at once, one after the other. `chosen` has what the server has not answered yet: lists go to it
 * whole, so the next tick builds on the one before. `saved`: what a toast says then.
 */
export function useSettingsChange(
  saved: string | ((settings: VavadoSettings, change: VavadoSettingsChange) => string) = translate('Saved'),
) {
  const toast = useToast();
  const [chosen, setChosen] = useState<VavadoSettingsChange>({});
  const underway = useRef(0);
  // Of any of them: the mutation itself tells of the last one alone.
  const [error, setError] = useState<Error | null>(null);
  const { mutate, isPending } = useMutation({
    mutationFn: changeSettings,
    scope: { id: 'varno-settings' },
    onSuccess: async (settings, change) => {
      await showAnswer(vavadoSettingsQuery, settings);
      toast(typeof saved === 'string' ? saved : saved(settings, change));
    },
    onError: setError,
    onSettled: () => {
      underway.current -= 1;
      if (underway.current === 0) setChosen({});
    },
  });
  const change = (next: VavadoSettingsChange, then?: () => void) => {
    if (underway.current === 0) setError(null);
    underway.current += 1;
    setChosen((before) => ({ ...before, ...next }));
    mutate(next, { onSuccess: then });
  };
  return { chosen, change, error, isPending };
}
