import { useMutation } from '@tanstack/react-query';
import type { QimoStatus } from '#shared/records/qimo.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { turnSwitch } from './queries.ts';

/** Turns one of the team's switches. `said`: what a toast says then. */
export function useSwitch(said: (status: QimoStatus) => string) {
  const toast = useToast();
  return useMutation({ mutationFn: turnSwitch, onSuccess: (status) => toast(said(status)) });
}
