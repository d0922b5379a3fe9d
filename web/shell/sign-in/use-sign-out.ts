import { maySignOut } from '#web/foundation/device/before-sign-out.ts';
import { signOutFromPage } from '#web/foundation/host.ts';
import { createStore, useStore } from '#web/foundation/store.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';

/** What asks the person first may still be on its way, and so may the server's answer. */
const underway = createStore(false);
// Whoever comes back to the page with the browser's button may have signed in again.
addEventListener('pageshow', () => underway.set(false));

/** What a "Sign out" does when it is pressed, and whether it is being done. */
export function useSignOut(): { isSigningOut: boolean; signOut: () => void } {
  const isSigningOut = useStore(underway);
  const tellFailure = useFailureToast();
  const signOut = async () => {
    if (underway.get()) return;
    underway.set(true);
    try {
      const goes = await maySignOut();
      if (goes) await signOutFromPage();
      // A page that goes says so until it has gone.
      underway.set(goes);
    } catch (error) {
      tellFailure(error);
      underway.set(false);
    }
  };
  return { isSigningOut, signOut: () => void signOut() };
}
