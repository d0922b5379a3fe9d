/** Showing single things to the member of Halvo Support who is here. */
import type { SupportVisit } from '#shared/records/support-visits.ts';
import type { ShownItemKind } from '#shared/vocabulary/support-visits.ts';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { isShownIn, showToSupport, stopShowing, visitNow } from './visit-now.ts';

/** For one of hundreds of rows: it is drawn anew only when this one thing is shown, or not any more. */
export const useIsShownToSupport = (kind: ShownItemKind, itemId: string): boolean =>
  useStorePart(visitNow, (now) => isShownIn(now, kind, itemId));

type ForItem<Answer> = (kind: ShownItemKind, itemId: string) => Answer;

/** `visit` is null while nobody is here, and nothing can be shown. */
export function useSupportVisit(): {
  visit: SupportVisit | null;
  isShown: ForItem<boolean>;
  show: ForItem<void>;
  unshow: ForItem<void>;
  isBusy: boolean;
} {
  const toast = useToast();
  const now = useStore(visitNow);
  const { mutate, isPending } = useAction(
    (change: () => Promise<string | void>) => change(),
    (told) => told && toast(told),
  );
  return {
    visit: now.visit,
    isShown: (kind, itemId) => isShownIn(now, kind, itemId),
    show: (kind, itemId) => mutate(() => showToSupport(kind, itemId)),
    unshow: (kind, itemId) => mutate(() => stopShowing(kind, itemId)),
    isBusy: isPending,
  };
}
