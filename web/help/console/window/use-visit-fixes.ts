import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { FixPreview } from '#shared/records/support-visits.ts';
import type { SupportFix } from '#shared/vocabulary/support-visits.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translateSaid } from '#web/foundation/words.ts';
import { confirmFix, previewFix, refreshVisit } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';

export type VisitFixes = ReturnType<typeof useVisitFixes>;

/** A fix is told first, in the server's words, and done once it is confirmed. */
export function useVisitFixes(scope: VisitScope, onDone: (kind: SupportFix) => void) {
  const toast = useToast();
  const [preview, setPreview] = useState<FixPreview | null>(null);
  const previewing = useMutation({
    mutationFn: ({ kind, targetId }: { kind: SupportFix; targetId: string }) =>
      previewFix(scope, kind, targetId),
    onSuccess: setPreview,
    // Things may stand otherwise than the window shows.
    onError: () => refreshVisit(scope),
  });
  const confirming = useMutation({
    mutationFn: ({ previewId }: FixPreview) => confirmFix(scope, previewId),
    onSuccess: ({ words }, { kind }) => {
      setPreview(null);
      toast(translateSaid(words));
      onDone(kind);
      refreshVisit(scope);
    },
  });
  return {
    preview,
    start: (kind: SupportFix, targetId: string) => previewing.mutate({ kind, targetId }),
    confirm: () => preview && confirming.mutate(preview),
    cancel: () => {
      setPreview(null);
      confirming.reset();
    },
    /** What an earlier choice was refused for says nothing of the next one. */
    forget: previewing.reset,
    busy: previewing.isPending || confirming.isPending,
    error: previewing.error,
    confirmError: confirming.error,
  };
}
