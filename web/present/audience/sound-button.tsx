/*
 * Shows one button that turns the presenter's microphone on and off, with a moving level beside
 * its name while it is on. The audience store says whether the microphone is on or busy, and the
 * room says whether the button can be pressed at all.
 */
import { Mic, MicOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import text from '#web/foundation/look/text.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import style from './audience.module.css';
import { useRoom } from './use-room.ts';

/** The presenter's own microphone. */
export function SoundButton({ session }: { session: PresenterSession }) {
  const { audience } = session;
  const isOn = useStorePart(audience.store, ({ micIsOn }) => micIsOn);
  const isBusy = useStorePart(audience.store, ({ micIsBusy }) => micIsBusy);
  const { hasLive, isJoined } = useRoom(session);
  // Given twice where there is no live sound: as the title, and as hidden text within the button
  // for those who never see a title.
  const why = translate("Live sound isn't set up on this server.");
  const name = isOn ? translate('Mute') : translate('Turn on sound');
  return (
    <Button
      variant="secondary"
      aria-label={name}
      title={hasLive ? name : why}
      icon={isBusy ? <Spinner /> : isOn ? <Mic /> : <MicOff />}
      aria-busy={isBusy || undefined}
      disabled={!isJoined}
      className={style.sound}
      onClick={() => void audience.turnMic()}
    >
      <span>{name}</span>
      {isOn && <Level read={audience.level} />}
      {!hasLive && <span className={text.hidden}>{why}</span>}
    </Button>
  );
}

/** It moves with every frame, so React has nothing to do with it. */
function Level({ read }: { read: () => number }) {
  const bar = useRef<HTMLElement>(null);
  useEffect(() => {
    let frame = 0;
    // Each call draws once and books the next, so frame holds the one request still pending. A
    // reading of 0.5 becomes scaleY(0.50).
    const show = () => {
      if (bar.current) bar.current.style.transform = `scaleY(${read().toFixed(2)})`;
      frame = requestAnimationFrame(show);
    };
    show();
    // Without this the loop would go on after the microphone is off and the bar is gone.
    return () => cancelAnimationFrame(frame);
  }, [read]);
  return (
    <span aria-hidden="true" className={style.level}>
      <i ref={bar} />
    </span>
  );
}
