import { useEffect, useState } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

type Props = { error: unknown; retry: () => Promise<void> };

/** Shown when the app could not learn who is signed in. It tries again by itself once the device is online. */
export function LoadProblemPage({ error: firstError, retry }: Props) {
  const [error, setError] = useState(firstError);
  const [busy, setBusy] = useState(false);
  const tryAgain = () => {
    setBusy(true);
    retry()
      .catch(setError)
      .finally(() => setBusy(false));
  };
  useEffect(() => {
    window.addEventListener('online', tryAgain);
    return () => window.removeEventListener('online', tryAgain);
  });
  return (
    <AuthCard title={translate('Halvo Varno is not answering')}>
      <ErrorNotice error={error} />
      <Button size="lg" block busy={busy} onClick={tryAgain}>
        {translate('Try again')}
      </Button>
    </AuthCard>
  );
}
