import { useEffect, useEffectEvent, useRef } from 'react';
import type { Me } from '#shared/records/me.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { useOnAppActive } from '#web/foundation/come-back.ts';
import { isAnythingWaiting } from '#web/foundation/device/ask-before-leaving.ts';
import { useMe } from '#web/foundation/me.tsx';
import { openNews } from '#web/foundation/openers.ts';
import { refusedChange } from '#web/foundation/query-cache.ts';
import { useStore } from '#web/foundation/store.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';

/** Whom the frame was for. Each organization has a frame of its own. */
let last: Me | undefined;

/** Whoever comes back to the window later has seen by themselves what became of it. */
const LATELY_MS = MINUTE_MS;

/** A recording ends with its screen, a moment later. */
const MOMENT_MS = 500;

/**
 * Whoever goes to another organization may have a file on its way in another window, which follows them: it tells what waits
 * there once they look at it. The same where they pressed something a moment before this window knew.
 */
export function TellOfWaiting() {
  const { me } = useMe();
  const toast = useToast();
  const left = useRef<Me['organization']>(null);
  const tell = () => {
    if (!left.current || document.hidden || !isAnythingWaiting()) return;
    const organization = left.current.name;
    left.current = null;
    toast(
      translate(
        'Something you began in {organization} is not finished, such as a file that was still uploading. It waits in this window until you go back there, and so does your text.',
        { organization },
      ),
      'error',
    );
  };
  const begin = useEffectEvent(() => {
    if (last?.user.id === me.user.id && last.organization?.id !== me.organization?.id)
      left.current = last.organization;
    last = me;
    return setTimeout(tell, MOMENT_MS);
  });
  useEffect(() => {
    const timer = begin();
    return () => clearTimeout(timer);
  }, []);
  useOnAppActive(tell);
  useTellOfRefused();
  return null;
}

function useTellOfRefused(): void {
  const { organization: here, organizations } = useMe().me;
  const toast = useToast();
  const refused = useStore(refusedChange);
  const tell = useEffectEvent(({ organizationId, path, at }: NonNullable<typeof refused>) => {
    // The page has not turned yet.
    if (!here || organizationId === here.id) return;
    refusedChange.set(null);
    const there = organizations.find(({ id }) => id === organizationId);
    if (!there || Date.now() - at > LATELY_MS) return;
    toast(
      translate(
        'Nothing was sent or changed: another window had just gone to {here}. What you wrote waits in {organization}.',
        { here: here.name, organization: there.name },
      ),
      'error',
      { label: translate('Open'), onClick: () => openNews(path, there.id), isOfPage: true },
    );
  });
  useEffect(() => {
    if (refused) tell(refused);
  }, [refused]);
}
