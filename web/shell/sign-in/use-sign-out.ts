import { signOutFromPage } from '#web/foundation/host.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';

/** What a "Sign out" does when it is pressed. */
export function useSignOut(): () => void {
  const tellFailure = useFailureToast();
  return () => void signOutFromPage().catch(tellFailure);
}
