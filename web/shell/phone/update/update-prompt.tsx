/*
 * Asks the server whether the store has a newer build than the installed one and, if so, shows a
 * dialog with the choices to update, wait or skip. The first look comes shortly after mounting,
 * later ones when the page becomes visible again. `check` keeps looks from overlapping and stays
 * quiet during calls, `findRelease` weighs the server's answer against the numbers kept on the
 * device, and the buttons write those numbers for the next time. `wasOffered` belongs to the
 * module, so it outlives a remount.
 */
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import type { AppRelease } from '#shared/rules/small-requests.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { nativeHost } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { buildIn, keepNumber, keptNumber, shouldOfferUpdate } from './offer.ts';
import { readRelease } from './queries.ts';
import style from './update-prompt.module.css';

const FIRST_CHECK_MS = 5000;
const BETWEEN_CHECKS_MS = 6 * HOUR_MS;
const POSTPONED_MS = DAY_MS;

/** Once is enough, until the page is loaded anew. */
let wasOffered = false;

const isCalling = () => callStore.get().phase !== 'idle';

/** What the store has and this phone does not, if the person should hear of it. */
async function findRelease(): Promise<AppRelease | null> {
  const { platform, appBuild } = nativeHost ?? {};
  // Nothing kept counts as 0, so a first check is due at once. After a check at 08:00 the next is
  // due from 14:00.
  const isDue = Date.now() - (keptNumber('checked') ?? 0) >= BETWEEN_CHECKS_MS;
  // While no check is due this is `false`, and neither the phone nor the server is asked.
  const installed = isDue && buildIn((await appBuild?.()) ?? null);
  if (!platform || !installed) return null;
  const release = await readRelease(platform);
  const now = Date.now();
  // Written after the answer: a request that fails leaves the old time, so the next look tries
  // again.
  keepNumber('checked', now);
  const [skipped, remindAt] = [keptNumber('skip'), keptNumber('remind')];
  return shouldOfferUpdate(release, { installed, skipped, remindAt, now }) ? release : null;
}

/** Tells of a newer version in the store, now and then and never during a call. */
export function UpdatePrompt() {
  const titleId = useId();
  const [release, setRelease] = useState<AppRelease | null>(null);
  const isChecking = useRef(false);

  const check = useEffectEvent(async (isGone: () => boolean) => {
    if (isChecking.current || wasOffered || isCalling()) return;
    isChecking.current = true;
    // Nobody misses what could not be asked for.
    const found = await findRelease().catch(() => null);
    isChecking.current = false;
    // Asked a second time, since a call may have begun or the prompt may have been unmounted
    // during the wait.
    if (!found || wasOffered || isCalling() || isGone()) return;
    wasOffered = true;
    setRelease(found);
  });
  useEffect(() => {
    let isGone = false;
    const checkNow = () => void check(() => isGone);
    const timer = setTimeout(checkNow, FIRST_CHECK_MS);
    const look = () => document.visibilityState === 'visible' && checkNow();
    document.addEventListener('visibilitychange', look);
    return () => {
      isGone = true;
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', look);
    };
  }, []);

  if (!release) return null;
  const { version, notes, storeUrl, build } = release;
  const postpone = () => {
    keepNumber('remind', Date.now() + POSTPONED_MS);
    setRelease(null);
  };
  return (
    <Modal open onDismiss={postpone} labelledBy={titleId} className={style.prompt}>
      <h2 id={titleId}>{translate('A new version of Halvo Varno is ready')}</h2>
      <p className={text.muted}>{translate('Version {version}', { version })}</p>
      {notes.length > 0 && (
        <>
          <h3>{translate("What's new")}</h3>
          <ul>
            {notes.map((note) => (
              <li key={note}>{note}</li>
            ))}
          </ul>
        </>
      )}
      <div className={style.actions}>
        <Button
          autoFocus
          onClick={() => {
            // Opening the store postpones as well, so somebody who returns without installing is
            // not asked again for a day.
            void nativeHost?.openStore(storeUrl);
            postpone();
          }}
        >
          {translate('Update')}
        </Button>
        <Button variant="secondary" onClick={postpone}>
          {translate('Not now')}
        </Button>
      </div>
      <button
        type="button"
        className={text.link}
        onClick={() => {
          // Holds for this build alone: after skipping 120, build 121 can still be offered.
          keepNumber('skip', build);
          setRelease(null);
        }}
      >
        {translate('Skip this version')}
      </button>
    </Modal>
  );
}
