/** All that pages can ask of the phone. What one kind of phone lacks is missing there. */
import { Capacitor } from '@capacitor/core';
import type { NativeHost } from '#web/foundation/host/phone-host.ts';
import { appBuild, appVersion } from './app-version.ts';
import { phoneCalls } from './calls.ts';
import { phoneDisplay } from './display.ts';
import { openStream } from './event-stream.ts';
import { markUp, openFile, saveAll, shareLocal } from './kept/documents.ts';
import { keepMedia, mediaUrl } from './kept/media.ts';
import { localUrl } from './kept/pictures.ts';
import { isIphone, phonePlatform, VarnoPhotos, VarnoShake, VarnoShared } from './native-plugins.ts';
import { openExternal, openStore, texting } from './other-apps.ts';
import { keepSending } from './photos/keep-sending.ts';
import { cancelVideo, loadPhotos, recentPhotos, shrinkVideo } from './photos/photos.ts';
import { readPermission, setUpPush } from './push/push.ts';
import { phoneRecorder } from './recorder.ts';
import { currentOrganization } from './session.ts';
import { askConsent, connectMailbox, signIn, signOut } from './sign-in.ts';

/**
 * Spread into `phoneHost` last, and only on iPhones. Elsewhere these keys are absent, so a page
 * can tell by looking whether the phone has them.
 */
const ofIphones: Partial<NativeHost> = {
  markUp,
  recentPhotos,
  loadPhotos,
  // Nobody awaits this, so a failure is swallowed here or it would end as an unhandled rejection.
  openSettings: () => void VarnoPhotos.openSettings().catch(() => {}),
};

/**
 * Built once, while the module loads: the platform and the recorder plugin are looked up then and
 * not again. Spreading `false` adds no key.
 */
export const phoneHost: NativeHost = {
  platform: phonePlatform,
  signIn,
  signOut,
  openFile,
  shareLocal,
  saveAll,
  shrinkVideo,
  cancelVideo,
  keepSending,
  localUrl,
  mediaUrl,
  keepMedia,
  openExternal,
  connectMailbox,
  askConsent,
  openStream,
  pushPermission: readPermission,
  appBuild,
  openStore,
  askForPush: setUpPush,
  // The conversation's own organization goes before the current one. With neither, no `orgId` is
  // added.
  remember: async (conversation) => {
    const orgId = conversation.orgId ?? currentOrganization();
    await VarnoShared.remember({ ...conversation, ...(orgId && { orgId }) });
  },
  deleteAccountUrl: null,
  texting,
  // Still answers when the plugin fails: the device is then just "iPhone" or "Android", beside the
  // app's version.
  about: async () => {
    const unnamed = { device: isIphone ? 'iPhone' : 'Android' };
    const { device } = await VarnoShake.info().catch(() => unnamed);
    return { version: appVersion(), device };
  },
  ...(Capacitor.isPluginAvailable('VarnoRecorder') && { recorder: phoneRecorder }),
  calls: phoneCalls,
  display: phoneDisplay,
  ...(isIphone && ofIphones),
};
