import { useEffect } from 'react';
import { nativeHost } from '#web/foundation/host.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { UpdatePrompt } from './update/update-prompt.tsx';

/** What stands beside the screens inside the phone app. */
export function PhoneCompanions() {
  useStoredLinks();
  return <UpdatePrompt />;
}

/** Links to what the server has stored: a web view would look for it among the app's own pages. */
function useStoredLinks(): void {
  const tellFailure = useFailureToast();
  useEffect(() => {
    const open = (event: MouseEvent) => {
      const link = (event.target as Element | null)?.closest<HTMLAnchorElement>('a[href^="/api/"]');
      const address = link?.getAttribute('href');
      if (!link || !address || event.defaultPrevented) return;
      event.preventDefault();
      nativeHost?.openFile(address, link.download || link.textContent.trim()).catch(tellFailure);
    };
    document.addEventListener('click', open);
    return () => document.removeEventListener('click', open);
  }, [tellFailure]);
}
