/*
 * Keeps a running call at hand while the person is on other pages. A bar with the title, the time
 * and the main keys is drawn whenever there is a call, and the small video window joins it if
 * there is a picture to see. Both read the same call store, so muting in one shows in the other.
 * Going back may first need a change to the call's organization.
 */
import { Mic, MicOff, Phone, PhoneOff } from 'lucide-react';
import { useLayoutEffect } from 'react';
import { callMinimized, useCallStore } from '#web/foundation/call-state.ts';
import { markPage } from '#web/foundation/look/mark-page.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { OverEverything, showOverEverything } from '#web/foundation/ui/over-everything.tsx';
import { translate } from '#web/foundation/words.ts';
import { useElapsedTime } from '../screen/clocks.ts';
import { calls } from '../store/calls.ts';
import style from './call-bars.module.css';
import { MiniCallWindow, wantsMiniWindow } from './mini-call-window.tsx';

/** The call while the person works on other screens. */
export function MinimizedCall() {
  const { people, cameraOn } = useCallStore();
  return (
    <>
      <CallBar />
      {wantsMiniWindow(people, cameraOn) && <MiniCallWindow />}
    </>
  );
}

/** Over dialogs, too: whoever writes in one may have to mute themselves at any moment. */
export function CallBar() {
  const { call, micOn } = useCallStore();
  const { organization } = useMe().me;
  const elapsed = useElapsedTime(call?.answeredAt ?? call?.startedAt);
  useLayoutEffect(() => markPage('under-call'), []);
  // All hooks stand above this line, as React needs them to run at each render, even without a
  // call.
  if (!call) return null;
  const isElsewhere = call.orgId !== organization?.id;
  // The order matters: the organization is changed first, and the full call screen opens only
  // after that has worked. If it fails, the call stays minimized and the bar stays where it is.
  const comeBack = async () => {
    try {
      if (isElsewhere) await calls.workWhere(call.orgId);
      callMinimized.set(false);
    } catch {
      // The call goes on, and one can press again.
    }
  };
  const words = translate('In a call · {title} · {elapsed}', { title: call.title, elapsed });
  // A manual popover is not closed by Escape or by a click elsewhere, so the keys for muting and
  // leaving stay in reach.
  return (
    <OverEverything>
      <section
        ref={showOverEverything}
        popover="manual"
        aria-label={translate('Call|noun')}
        className={style.bar}
      >
        <Phone />
        <p dir="auto" className={text.clip} title={call.title}>
          {words}
        </p>
        <IconButton
          size="sm"
          label={micOn ? translate('Mute') : translate('Unmute')}
          icon={micOn ? <Mic /> : <MicOff />}
          aria-pressed={!micOn}
          onClick={() => void calls.setMic(!micOn)}
        />
        <Button size="sm" variant="secondary" onClick={() => void comeBack()}>
          {isElsewhere ? translate('Back to the call') : translate('Return to call')}
        </Button>
        <IconButton size="sm" label={translate('Leave call')} icon={<PhoneOff />} onClick={calls.leave} />
      </section>
    </OverEverything>
  );
}
