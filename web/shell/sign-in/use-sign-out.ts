import { maySignOut } from '#web/foundation/device/before-sign-out.ts';
import { signOutFromPage } from '#web/foundation/host.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';

/** What a "Sign out" does when it is pressed. */
export function useSignOut(): () => void {
  const tellFailure = useFailureToast();
  const signOut = async () => {
    if (await maySignOut()) await signOutFromPage();
  };
  return () => void signOut().catch(tellFailure);
}
