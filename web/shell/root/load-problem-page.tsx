import { useEffect, useEffectEvent, useState } from 'react';
import { useOnAppActive } from '#web/foundation/come-back.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

type Props = { error: unknown; retry: () => Promise<void> };

/** The network may be there again without anybody telling the page. */
const AGAIN_MS = 5000;

/** Shown when the app could not learn who is signed in. It goes on by itself once the server answers. */
export function LoadProblemPage({ error: firstError, retry }: Props) {
  const [error, setError] = useState(firstError);
  const [busy, setBusy] = useState(false);
  const tryAgain = () => {
    setBusy(true);
    retry()
      .catch(setError)
      .finally(() => setBusy(false));
  };
  const tryQuietly = () => {
    if (!document.hidden) retry().catch(setError);
  };
  useOnAppActive(tryQuietly);
  const tryByItself = useEffectEvent(tryQuietly);
  useEffect(() => {
    const timer = setInterval(() => tryByItself(), AGAIN_MS);
    return () => clearInterval(timer);
  }, []);
  return (
    <AuthCard title={translate('Halvo Varno is not answering')}>
      <ErrorNotice error={error} />
      <Button size="lg" block busy={busy} onClick={tryAgain}>
        {translate('Try again')}
      </Button>
    </AuthCard>
  );
}
