/*
 * Shows the running exercise: a moving scene, the cue with its count, a tip, the time left and a
 * sound button. The seconds left until endsAt drive it: taken from the whole length they give the
 * seconds gone, from which breathAt works out the breath, and at zero onEnd is called. Canvas and
 * sound work outside React's rendering, so effects end both when the component goes.
 */
import { Volume2, VolumeX } from 'lucide-react';
import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react';
import { minutesText, useSecondsUntil } from '#web/foundation/countdown.tsx';
import { keepAwake } from '#web/foundation/device/keep-awake.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { AmbientSound } from './ambient-sound.ts';
import style from './breathe.module.css';
import type { BreathePrefs } from './breathe-prefs.ts';
import { type BreathingScene, breathAt, breathingCues } from './breathing.ts';
import { drawBreathingScene } from './scenes/draw-scene.ts';

type BreathingNowProps = BreathePrefs & {
  endsAt: number;
  isStill: boolean;
  sound: AmbientSound;
  onEnd: () => void;
};

export function BreathingNow({ pace, mins, scene, endsAt, isStill, sound, onEnd }: BreathingNowProps) {
  // The one clock: cue, count and tip follow from it, also when the page was out of sight meanwhile.
  const left = useSecondsUntil(endsAt);
  // With 5 minutes chosen and 290 seconds left, 10 have gone; at the calm pace of 4 + 6 that is
  // count 1 of the second breath in, with the second tip. This holds only if endsAt was set mins
  // minutes after the start.
  const { cue, seconds, count, tip } = breathAt(pace, mins * 60 - left);
  const word = translate(breathingCues[cue]);
  const ref = useRef<HTMLDivElement>(null);
  // The parent passes a new onEnd on each render. As an effect event it is called in its latest
  // form without being a dependency, so a render at zero does not end the exercise again.
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    if (left === 0) end();
  }, [left]);
  useEffect(keepAwake, []);
  // The button that was pressed is gone.
  useEffect(() => ref.current?.focus({ preventScroll: true }), []);

  return (
    <div ref={ref} tabIndex={-1} className={style.running}>
      <h1 className={text.hidden}>{translate('Breathe')}</h1>
      <Scene scene={scene} isStill={isStill} />
      <div className={style.breath} style={{ '--breath': `${seconds}s` } as CSSProperties}>
        <span
          aria-hidden="true"
          className={classes(style.ring, cue === 'out' && style.out, isStill && style.still)}
        />
        <p className={style.disc}>
          {/* Whoever cannot see the count hears when to breathe. */}
          <span role="status" className={text.hidden}>
            {word}
          </span>
          <span aria-hidden="true">{`${word} · ${count}`}</span>
        </p>
      </div>
      <div className={style.foot}>
        <p className={style.tip}>{tip && translate(tip)}</p>
        <div>
          <span role="timer" aria-live="off">
            {minutesText(left)}
          </span>
          <SoundButton scene={scene} sound={sound} />
          <Button size="sm" variant="secondary" onClick={onEnd}>
            {translate('End')}
          </Button>
        </div>
      </div>
    </div>
  );
}

function Scene({ scene, isStill }: { scene: BreathingScene; isStill: boolean }) {
  const ref = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    if (!ref.current) return undefined;
    // The function returned here becomes the effect's cleanup: a new scene or an unmount first
    // cancels the pending frame and the resize listener, so two scenes never draw on one canvas.
    return drawBreathingScene(ref.current, scene, isStill);
  }, [scene, isStill]);
  return <canvas ref={ref} aria-hidden="true" className={style.scene} />;
}

/** Nothing where there is no sound. It ends with the exercise. */
function SoundButton({ scene, sound }: { scene: BreathingScene; sound: AmbientSound }) {
  const [isOn, setOn] = useState(false);
  useEffect(() => () => sound.stop(), [sound]);
  // Must stay below the hooks, which React needs in the same order on every render, while this
  // answer can change after a failed start.
  if (!sound.available()) return null;
  const press = () => {
    if (isOn) sound.stop();
    else sound.start(scene);
    // start catches its own errors, so success is asked for afterwards: a failed one makes
    // available() false and the button stays unpressed.
    setOn(!isOn && sound.available());
  };
  return (
    <Button
      size="sm"
      variant="secondary"
      aria-pressed={isOn}
      icon={isOn ? <VolumeX /> : <Volume2 />}
      onClick={press}
    >
      {isOn ? translate('Stop sound') : translate('Play sound')}
    </Button>
  );
}
