/*
 * Leads through the breathing exercise inside one window layer: first the choices, then the
 * breathing, then a closing quote. The choices live here as state, go to the first two stages as
 * props, and are written to the device by an effect. Starting and repeating share one function,
 * which turns the chosen minutes into an end time.
 */
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Word } from '#shared/words.ts';
import { useGoBack } from '#web/foundation/go-back.ts';
import { prefersReducedMotion } from '#web/foundation/look/reduced-motion.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { WindowLayer } from '#web/foundation/ui/window-layer.tsx';
import { translate } from '#web/foundation/words.ts';
import { createAmbientSound } from './ambient-sound.ts';
import style from './breathe.module.css';
import { type BreathePrefs, keepBreathePrefs, loadBreathePrefs } from './breathe-prefs.ts';
import { BreatheStart } from './breathe-start.tsx';
import { nextQuote } from './breathing.ts';
import { BreathingNow } from './breathing-now.tsx';
import { WellDone } from './well-done.tsx';

/**
 * The quote is picked once, when the exercise ends, and kept in the stage: nextQuote moves on with
 * each call, so calling it while rendering would change the quote on every render.
 */
type Stage =
  { name: 'start' } | { name: 'running'; endsAt: number } | { name: 'finished'; quote: Word | undefined };

/** A few slow breaths. Nobody counts them, and the server never hears of them. */
export function BreathePage() {
  useDocumentTitle(translate('Breathe'));
  const close = useGoBack('/app/recess');
  const [stage, setStage] = useState<Stage>({ name: 'start' });
  const [prefs, setPrefs] = useState(loadBreathePrefs);
  // Read once when the page opens, so a later change of the system setting does not reach a
  // running scene.
  const [isStill] = useState(prefersReducedMotion);
  const [sound] = useState(createAmbientSound);
  useEffect(() => keepBreathePrefs(prefs), [prefs]);

  // A point in time in milliseconds, not a duration: 5 minutes end at now + 300,000.
  const begin = () => setStage({ name: 'running', endsAt: Date.now() + prefs.mins * 60_000 });
  return (
    <WindowLayer label={translate('Breathe')} theme="glassnight" className={style.layer} onLeave={close}>
      <IconButton label={translate('Close')} icon={<X />} className={style.close} onClick={close} />
      {stage.name === 'start' && (
        <BreatheStart
          prefs={prefs}
          onChange={(change: Partial<BreathePrefs>) => setPrefs({ ...prefs, ...change })}
          onStart={begin}
        />
      )}
      {stage.name === 'running' && (
        <BreathingNow
          {...prefs}
          endsAt={stage.endsAt}
          isStill={isStill}
          sound={sound}
          onEnd={() => setStage({ name: 'finished', quote: nextQuote() })}
        />
      )}
      {stage.name === 'finished' && <WellDone quote={stage.quote} onAgain={begin} onDone={close} />}
    </WindowLayer>
  );
}
