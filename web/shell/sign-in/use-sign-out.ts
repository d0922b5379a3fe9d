import { signOutFromPage } from '#web/foundation/host.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';

/** What a "Sign out" does when it is pressed. */
export function useSignOut(): () => void {
  const toast = useToast();
  return () => {
    signOutFromPage().catch((error: unknown) => toast(errorText(error), 'error'));
  };
}
