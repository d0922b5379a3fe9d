import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Me } from '#shared/records/me.ts';
import { ApiError, askAs } from '#web/foundation/api.ts';
import { isAnythingAtStake, leaveForGood } from '#web/foundation/device/ask-before-leaving.ts';
import { wipeHomeCache } from '#web/foundation/device/home-cache.ts';
import { claimDevice, isDeviceOf } from '#web/foundation/device/wipe-device.ts';
import { appHomeUrl } from '#web/foundation/host/crm-embed.ts';
import { forgetUnsavedLook } from '#web/foundation/look/appearance.ts';
import { preferServerLook } from '#web/foundation/look/default-look.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { startInLanguage } from '#web/foundation/start-language.ts';
import { deviceLanguage } from '#web/foundation/words.ts';
import { goWhereLinkLeads } from './link-place.ts';
import { loadMe, loadMyLanguage, tellDeviceLanguage } from './queries.ts';

export type SignedIn =
  | { state: 'loading' }
  /** Nothing could be loaded yet, so there is nothing to show either. */
  | { state: 'failed'; error: unknown }
  | { state: 'in'; me: Me }
  | { state: 'out' };

type Answer = Extract<SignedIn, { state: 'in' | 'out' }>;

/** The page's first question. */
let first: { asked: Promise<Answer>; answer?: Answer } | undefined;

/**
 * Asks before anything is drawn. Most often the answer has come along with the page, and its first screen is drawn at once,
 * without a placeholder before it.
 */
export async function askWhoIsThere(): Promise<void> {
  const question: typeof first = { asked: load().then(followLink) };
  first = question;
  try {
    const answer = await question.asked;
    if (answer.state === 'in') takeSeat(answer.me);
    question.answer = answer;
  } catch {
    // `useSignedIn` tells of it.
  }
}

/**
 * Who is signed in. `refresh` asks the server again; it fails, and changes nothing, when no answer comes.
 */
export function useSignedIn(): { signedIn: SignedIn; refresh: () => Promise<void> } {
  const [signedIn, setSignedIn] = useState<SignedIn>(() => first?.answer ?? { state: 'loading' });
  const newest = useRef<Promise<void>>(undefined);
  const lastMe = useRef<Me>(undefined);
  const isDoubted = useRef(false);

  const ask = useCallback(async (isNewest: () => boolean) => {
    const asked = first?.asked ?? load();
    first = undefined;
    const next = await asked;
    // Of answers that cross, the newest counts. Whoever waits for another one goes on with it.
    if (!isNewest()) {
      await newest.current;
      return;
    }
    if (next.state === 'in') {
      const isSomebodyElse = lastMe.current && lastMe.current.user.id !== next.me.user.id;
      if (isSomebodyElse && isAnythingAtStake()) {
        // The page still holds files or recordings of the person before. A new one does not.
        leaveForGood(appHomeUrl());
        return;
      }
      if (lastMe.current && !sameDesk(lastMe.current, next.me)) {
        appQueryCache.clear();
        // Another tab has changed the organization: meanwhile this one kept its conversations as those of the one before.
        wipeHomeCache();
      }
      lastMe.current = next.me;
      takeSeat(next.me);
    } else forgetDesk();
    setSignedIn(next);
  }, []);

  const refresh = useCallback(() => {
    const asked: Promise<void> = ask(() => newest.current === asked);
    newest.current = asked;
    return asked;
  }, [ask]);

  // Some request was refused for want of a sign-in. The one who knows is asked once, whatever else fails meanwhile.
  const doubt = useEffectEvent(() => {
    if (signedIn.state !== 'in' || isDoubted.current) return;
    isDoubted.current = true;
    refresh()
      .catch(() => {})
      .finally(() => (isDoubted.current = false));
  });

  useEffect(() => {
    const endSession = () => {
      newest.current = undefined;
      forgetDesk();
      setSignedIn({ state: 'out' });
    };
    const hear = () => doubt();
    window.addEventListener('varno:signed-out', endSession);
    window.addEventListener('varno:sign-in-missing', hear);
    return () => {
      window.removeEventListener('varno:signed-out', endSession);
      window.removeEventListener('varno:sign-in-missing', hear);
    };
  }, []);

  useEffect(() => {
    refresh().catch((error: unknown) =>
      setSignedIn((shown) => (shown.state === 'loading' ? { state: 'failed', error } : shown)),
    );
  }, [refresh]);

  return { signedIn, refresh };
}

/** A new page opens in the organization to which its address leads. */
async function followLink(answer: Answer): Promise<Answer> {
  if (answer.state === 'in') await goWhereLinkLeads(answer.me);
  return answer;
}

function takeSeat({ user, membership, organization }: Me): void {
  claimDevice(user.id);
  askAs(membership?.id, organization?.id);
}

/** What the person has not sent yet is still theirs when they are back. What happens until then nobody tells the page. */
function forgetDesk(): void {
  wipeHomeCache();
  void appQueryCache.invalidateQueries({ refetchType: 'none' });
}

/** What is cached belongs to one person in one organization. */
function sameDesk(before: Me, after: Me): boolean {
  return before.user.id === after.user.id && before.organization?.id === after.organization?.id;
}

async function load(): Promise<Answer> {
  try {
    const [me, chosen] = await Promise.all([loadMe(), loadMyLanguage().catch(() => undefined)]);
    if (!isDeviceOf(me.user.id)) forgetUnsavedLook();
    preferServerLook(me.preferences.appearance);
    if (chosen) {
      if (chosen.language === null && deviceLanguage() !== 'en') tellDeviceLanguage().catch(() => {});
      await startInLanguage(chosen.language);
    }
    return { state: 'in', me };
  } catch (error) {
    if (error instanceof ApiError && error.status === 401) return { state: 'out' };
    throw error;
  }
}
