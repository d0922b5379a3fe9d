/**
 * Starts the pages inside the phone app. They lie on the phone, so what they ask of the server goes by way of the app, and what
 * happens on the phone comes to them. Nothing is drawn before this has ended.
 *
 * native-plugins.ts  what the app's own program has to provide      host.ts       what pages can ask of the phone
 * session.ts         the token, and who follows it                  phone-fetch.ts  requests to the server
 * push/              notifications                                  kept/         what the phone keeps of files
 * call-events.ts, siri.ts  what people ask for outside of the pages
 */
import { App } from '@capacitor/app';
import { subscribeUploads, uploadProgressSummary } from '#web/files/public/upload-progress.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { onComeBack } from '#web/foundation/come-back.ts';
import { shakeToReport } from '#web/foundation/host/shake-to-report.ts';
import { receiveShare } from '#web/foundation/host/shared-into-app.ts';
import { askNavigate, askReport, setNativeHost } from '#web/foundation/host.ts';
import { readAppVersion } from './app-version.ts';
import { followBackButton } from './back-button.ts';
import { reportBackground } from './background.ts';
import { followDeferredCall, followPhoneCalls, takeWaitingCall } from './call-events.ts';
import { pauseStreams, resumeStreams } from './event-stream.ts';
import { phoneHost } from './host.ts';
import { clearPhoneFiles } from './kept/clear-files.ts';
import { forgetLinks } from './kept/media.ts';
import { bytesOf, pageAddress } from './kept/phone-folder.ts';
import { followKeyboard } from './keyboard.ts';
import { isIphone, phonePlatform, quietly, VarnoShake, VarnoShared } from './native-plugins.ts';
import './phone.css';
import { phoneFetch } from './phone-fetch.ts';
import { removeDelivered, setUpPush } from './push/push.ts';
import { forgetPushSessions } from './push/push-sessions.ts';
import {
  currentOrganization,
  heldToken,
  loadToken,
  onTokenChange,
  whenOrganizationKnown,
} from './session.ts';
import { takeSiri, takeWaitingSiri } from './siri.ts';
import { tellPhone } from './tell-phone.ts';

export async function bootApp(): Promise<void> {
  window.fetch = phoneFetch;
  setNativeHost(phoneHost);
  document.documentElement.classList.add('is-app', `is-${phonePlatform}`);
  document.addEventListener('dragstart', (event) => event.preventDefault(), true);
  reportBackground();
  onTokenChange(followToken);
  await loadToken();
  await readAppVersion();
  followPhoneCalls();
  followShakes();
  followAppState();
  followKeyboard();
  void quietly(followBackButton());
  subscribeUploads(() => void phoneHost.keepSending(uploadProgressSummary()));
  followRequests();
  if (heldToken()) {
    void quietly(setUpPush());
    tellPhone();
    void quietly(takeWaitingCall());
    void quietly(takeWaitingSiri());
  }
}

/** What the phone keeps goes with its person. */
function followToken(now: string | null, before: string | null): void {
  forgetLinks();
  if (before && !now) {
    void quietly(VarnoShared.forget());
    void forgetPushSessions();
    void clearPhoneFiles();
  }
  tellPhone();
  if (now) void quietly(setUpPush());
}

function followAppState(): void {
  void App.addListener('appStateChange', ({ isActive }) => (isActive ? comeToFront() : pauseStreams()));
  // After a start without a network nobody has told yet where the person works.
  onComeBack(() => {
    if (heldToken() && !currentOrganization()) tellPhone();
  });
}

function comeToFront(): void {
  resumeStreams();
  void removeDelivered();
  dispatchEvent(new Event('varno:app-active'));
  if (isIphone && callStore.get().phase === 'live') dispatchEvent(new Event('varno:call-open'));
  void quietly(followDeferredCall());
}

function followShakes(): void {
  void VarnoShake.addListener('shake', ({ image }) => {
    if (!shakeToReport()) return;
    askReport({ screenshot: image ? new Blob([bytesOf(image)], { type: 'image/jpeg' }) : null });
  });
}

/** What people ask for outside of the pages. */
function followRequests(): void {
  if (isIphone) {
    void VarnoShared.addListener('siri', (request) => void quietly(takeSiri(request)));
    return;
  }
  void VarnoShared.addListener('shared', ({ orgId, conversationId, text, tooMany, tooBig, files = [] }) =>
    receiveShare({
      orgId: orgId ?? null,
      conversationId: conversationId ?? null,
      text: text ?? '',
      tooMany: tooMany === true,
      tooBig: tooBig === true,
      files: files.map(({ path, name, type }) => ({ url: pageAddress(path), name, type })),
    }),
  );
  void VarnoShared.addListener('open', ({ path, orgId }) => void openShortcut(path, orgId));
}

/** One that starts the app waits until it is known where the person works. */
async function openShortcut(path: unknown, orgId: string | undefined): Promise<void> {
  if (typeof path !== 'string' || !path.startsWith('/app/')) return;
  if (!orgId || orgId === (await whenOrganizationKnown())) askNavigate(path);
}
