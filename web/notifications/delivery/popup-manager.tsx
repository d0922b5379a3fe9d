import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useMemo } from 'react';
import { useNavigate } from 'react-router';
import type { NotificationSettings } from '#shared/records/notifications.ts';
import type { PopupCard } from '#shared/records/popups.ts';
import { toneForKind } from '#shared/vocabulary/notifications.ts';
import { varnoDesktop } from '#web/foundation/host.ts';
import { setAppActive } from '#web/foundation/live/desktop-push.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { soundTone } from '#web/foundation/live/play-tone.ts';
import { useMediaQuery } from '#web/foundation/look/media-query.ts';
import { isOnScreen } from '#web/foundation/looking.ts';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { BesidePage } from '#web/foundation/ui/beside-page.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { popupActions } from '../cards/popup-actions.ts';
import type { PopupAvatar } from '../cards/popup-card-view.tsx';
import { popupPrefs, usePopupPrefsVersion } from '../cards/popup-prefs.ts';
import { PopupStack } from '../cards/popup-stack.tsx';
import { popupStore } from '../cards/popup-store.ts';
import { markNewsRead } from '../public/queries.ts';
import { notificationSettingsQuery, readCard } from '../queries.ts';
import { hasCardWindow, showInWindow } from './card-window.ts';
import { type PopupNews, showNewsWith } from './early-news.ts';
import { dropReadCards, useReadOnScreen } from './read-on-screen.ts';

/** There is no room for cards beside what one reads. */
const narrowWindowQuery = '(max-width: 760px)';

const picture: PopupAvatar = ({ membershipId, name }, size) => (
  <PersonAvatar membershipId={membershipId} name={name} size={size} />
);

/** Turns news into cards: on this page, or in the desktop app's window of cards while nobody looks at this one. */
export function PopupManager() {
  const settings = useQuery(notificationSettingsQuery).data;
  const organizationId = useMe().me.organization?.id ?? null;
  const isNarrow = useMediaQuery(narrowWindowQuery);
  const hasOwnCards = Boolean(settings?.popups && settings.popupStyle === 'own' && !isNarrow);
  useReadOnScreen();

  useEffect(() => {
    setAppActive(hasOwnCards && hasCardWindow ? organizationId : null);
    return () => setAppActive(null);
  }, [hasOwnCards, organizationId]);

  useEffect(
    () =>
      onLiveEvent(({ type }) => {
        if (type !== 'notification') return;
        changes += 1;
        void dropReadCards();
      }),
    [],
  );

  const hear = useEffectEvent((news: PopupNews, gone: AbortSignal) => {
    if (isOnScreen(news)) {
      // A ticket has no read mark of its own.
      if (!news.conversationId) markNewsRead({ ids: [news.notificationId] }).catch(() => {});
      return;
    }
    if (settings && hasOwnCards) void showCard(news, settings, gone);
  });
  const isReady = settings !== undefined;
  useEffect(() => {
    if (!isReady) return undefined;
    const leaving = new AbortController();
    const stop = showNewsWith((news) => hear(news, leaving.signal));
    return () => {
      stop();
      // The next person at this page has no business with these, nor with those that are being fetched.
      leaving.abort();
      for (const { card } of popupStore.list()) popupStore.remove(card.notificationId);
    };
  }, [isReady]);

  if (!settings) return null;
  return (
    <BesidePage>
      <PageStack settings={settings} isNarrow={isNarrow} />
    </BesidePage>
  );
}

function PageStack({ settings, isNarrow }: { settings: NotificationSettings; isNarrow: boolean }) {
  usePopupPrefsVersion();
  const navigate = useNavigate();
  const toast = useToast();
  const membershipId = useMe().me.membership?.id ?? null;
  const actions = useMemo(
    () => popupActions(navigate, { toast, meId: async () => membershipId }),
    [navigate, toast, membershipId],
  );
  return <PopupStack prefs={popupPrefs(settings)} {...{ actions, isNarrow }} avatar={picture} />;
}

/** How often news have come, or have been read anywhere. */
let changes = 0;

async function showCard(news: PopupNews, settings: NotificationSettings, gone: AbortSignal): Promise<void> {
  const before = changes;
  const card = await readCard(news.notificationId).catch(() => undefined);
  // The person may have left meanwhile, or have gone to see it.
  if (gone.aborted || isOnScreen(news)) return;
  if (card && placeCard(card, settings) && settings.sound) soundTone(toneForKind(card.kind, settings));
  // They may also have read it in another window while its card was on its way.
  if (changes !== before) void dropReadCards();
}

/** Answers whether anybody can see it. */
function placeCard(card: PopupCard, settings: NotificationSettings): boolean {
  const isVisible = document.visibilityState === 'visible';
  if (varnoDesktop && !(isVisible && document.hasFocus())) {
    if (!hasCardWindow) return false;
    showInWindow(card, popupPrefs(settings));
    return true;
  }
  if (isVisible) popupStore.add(card);
  return isVisible;
}
