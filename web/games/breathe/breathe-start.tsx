/*
 * Shows what can be chosen before the exercise, with a health note until somebody has dismissed it
 * on this device. The choices are not kept here: each press reports a change through onChange, and
 * the new selection comes back in prefs. Only whether the note is dismissed is state of its own.
 */
import { useState } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './breathe.module.css';
import { BreatheChoice } from './breathe-choice.tsx';
import { type BreathePrefs, isBreatheNoted, keepBreatheNoted } from './breathe-prefs.ts';
import {
  type BreathingPace,
  type BreathingScene,
  breathingLengths,
  breathingPaces,
  breathingScenes,
  recessBreatheBlurb,
} from './breathing.ts';

type BreatheStartProps = {
  prefs: BreathePrefs;
  /**
   * Gets just the one field that was picked, such as { mins: 10 }; the parent must merge it over
   * the others.
   */
  onChange: (change: Partial<BreathePrefs>) => void;
  onStart: () => void;
};

/**
 * Object.entries types its keys as plain strings, so the cast brings back the union that onChange
 * needs. The buttons stand in the order of the table's keys: even, then calm.
 */
const paces = Object.entries(breathingPaces) as [BreathingPace, (typeof breathingPaces)[BreathingPace]][];
const scenes = Object.entries(breathingScenes) as [
  BreathingScene,
  (typeof breathingScenes)[BreathingScene],
][];

export function BreatheStart({ prefs: { pace, mins, scene }, onChange, onStart }: BreatheStartProps) {
  const [isNoted, setNoted] = useState(isBreatheNoted);
  return (
    <div className={style.card}>
      <h1 tabIndex={-1}>{translate('Breathe')}</h1>
      <p>{translate(recessBreatheBlurb)}</p>
      {!isNoted && (
        <div role="note" className={style.note}>
          <p>{translate('Stop and breathe normally if you feel dizzy or light-headed.')}</p>
          <p>
            {translate(
              'It helps; it does not treat. Anyone with asthma, COPD or very low blood pressure, or who faints easily, should check with their doctor first.',
            )}
          </p>
          <Button
            size="sm"
            variant="secondary"
            onClick={() => {
              // Both calls are needed: the first keeps the note away on later visits, the second
              // hides it now, since writing to the device renders nothing.
              keepBreatheNoted();
              setNoted(true);
            }}
          >
            {translate('Got it')}
          </Button>
        </div>
      )}
      <BreatheChoice
        label={translate('Pace')}
        value={pace}
        options={paces.map(([value, { label, sub }]) => ({
          value,
          label: translate(label),
          sub: translate(sub),
        }))}
        onPick={(pace) => onChange({ pace })}
      />
      <BreatheChoice
        label={translate('Length')}
        value={mins}
        options={breathingLengths.map((n) => ({ value: n, label: translate('{n} min', { n }) }))}
        onPick={(mins) => onChange({ mins })}
      />
      <BreatheChoice
        label={translate('Scene')}
        value={scene}
        options={scenes.map(([value, label]) => ({ value, label: translate(label) }))}
        onPick={(scene) => onChange({ scene })}
      />
      <Button size="lg" onClick={onStart}>
        {translate('Start')}
      </Button>
    </div>
  );
}
