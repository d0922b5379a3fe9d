/*
 * Shows the pending share in a form that sends it on, or an empty state with a way back when
 * nothing is pending. The share lives outside React: the page reads it through an external store
 * subscription and looks again on each varno:share window event.
 */
import { useSyncExternalStore } from 'react';
import { Link } from 'react-router';
import { type PendingShare, pendingShare } from '#web/foundation/host/shared-into-app.ts';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { ShareSheet } from './share-sheet.tsx';

function subscribeShareEvent(listener: () => void): () => void {
  addEventListener('varno:share', listener);
  return () => removeEventListener('varno:share', listener);
}

/**
 * Text and file URLs together make the React key, so a share with other content mounts a new sheet
 * and the old one's progress and failure go with it.
 */
const nameOf = ({ text, files }: PendingShare) => [text, ...files.map(({ url }) => url)].join('\n');

/** Where somebody arrives who chose the app in another one's share sheet. */
export function SharePage() {
  // Snapshots are compared by identity, so pendingShare has to return the same object until the
  // share really changes.
  const share = useSyncExternalStore(subscribeShareEvent, pendingShare);
  return (
    <>
      <PageHead title={translate('Share to Halvo Varno')} />
      {share ? (
        <ShareSheet key={nameOf(share)} share={share} />
      ) : (
        <EmptyState
          tint="sky"
          title={translate('Nothing to share')}
          text={translate('Share a photo or file from another app and choose Halvo Varno.')}
          action={
            <Link to="/app" className={buttonLook({ variant: 'secondary' })}>
              {translate('Back to Halvo Varno')}
            </Link>
          }
        />
      )}
    </>
  );
}
