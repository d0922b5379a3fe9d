/*
 * Ties the unsent text of one place to the server while a component is mounted. It fetches the
 * server's draft shortly after mounting and whenever the page is shown or focused again, and it
 * saves after a pause in typing, when the page is hidden and at the end.
 */
import { useEffect } from 'react';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import type { WritingPlace } from '../data/pending-message.ts';
import { draftSaveDelayMs, leaveSent, restoreDraft, saveDraft } from './drafts.ts';
import { keepOutGone, type UnsentStore, unsentMessage } from './unsent-message.ts';

/** What is being written in one place, saved a moment after typing stops. */
export function useDraft({ writerId, conversationId, parentId }: WritingPlace): UnsentStore {
  // Depends on the three ids and not on the place object, since a new object at each render would
  // restart all of this.
  useEffect(() => {
    const place = { writerId, conversationId, parentId };
    const store = unsentMessage(place);
    let timer: ReturnType<typeof setTimeout> | undefined;
    const save = () => {
      clearTimeout(timer);
      void saveDraft(place, store);
    };
    const saveSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(save, draftSaveDelayMs);
    };
    // Whoever comes back to this page may have written on elsewhere. Most windows tell it twice.
    let isAsking = false;
    const follow = async () => {
      if (document.hidden) save();
      else if (!isAsking) {
        isAsking = true;
        await restoreDraft(place, store);
        isAsking = false;
      }
    };
    const comeBack = () => void follow();
    const stopKeepingOut = keepOutGone(store);
    const stopHearing = onLiveEvent((event) => {
      if (event.type === 'draft_sent') void leaveSent(place, store, event.draftKey);
    });
    // The conversation is drawn first.
    const before = store.get();
    // `before` was taken ahead of the wait, so anything typed within these 100 ms makes the store
    // differ from it, and the fetched draft does not replace it.
    const afterwards = setTimeout(() => void restoreDraft(place, store, before), 100);
    const stopFollowing = store.subscribe(saveSoon);
    document.addEventListener('visibilitychange', comeBack);
    addEventListener('focus', comeBack);
    return () => {
      clearTimeout(afterwards);
      document.removeEventListener('visibilitychange', comeBack);
      removeEventListener('focus', comeBack);
      stopFollowing();
      stopHearing();
      stopKeepingOut();
      // Comes after `stopFollowing`, so that no change can start a new timer once this has cleared
      // the last one.
      save();
    };
  }, [writerId, conversationId, parentId]);
  return unsentMessage({ writerId, conversationId, parentId });
}
