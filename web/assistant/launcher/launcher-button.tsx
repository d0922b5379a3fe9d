/*
 * The button that opens Sibbo, with the figure on it. Stores and hooks supply the outfit, calm
 * mode, call state and act, and mascotMood turns these and the hour into a face. The sheet is a
 * chunk of its own: pointing at the button or focusing it starts the loading, and a click mounts
 * it. Closing unmounts it again.
 */
import { useState } from 'react';
import type { SibboStatus } from '#shared/records/sibbo.ts';
import { inEnglish } from '#shared/words.ts';
import { useMinuteClock } from '#web/foundation/ago.tsx';
import { callStore } from '#web/foundation/call-state.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useMe } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import { useFigureAct } from '../figure/acts.ts';
import { mascotColours } from '../figure/colours.ts';
import { isAfterHours, mascotMood } from '../figure/mood.ts';
import { SibboFigure } from '../figure/sibbo-figure.tsx';
import { useMascotOutfit, useSibboCalm } from '../figure/wearing.ts';
import type { SibboPlace } from '../talk/place.ts';
import style from './launcher.module.css';

/**
 * Must stay a dynamic import, as a static one would pull the sheet into the code that every
 * launcher loads.
 */
const SibboSheet = onDemand(async () => (await import('../sheet/sibbo-sheet.tsx')).SibboSheet);
/** Where that fails, pressing the button tells. */
const fetchSheet = () => void SibboSheet.preload().catch(() => {});

export type LauncherVariant = 'fab' | 'head' | 'corner';

type SibboLauncherButtonProps = {
  status: SibboStatus;
  place: SibboPlace | null;
  variant: LauncherVariant;
};

export function SibboLauncherButton({ status, place, variant }: SibboLauncherButtonProps) {
  const [isOpen, setOpen] = useState(false);
  const userId = useMe().me.user.id;
  // A call that is still connecting counts already. The figure then gives way to a plain dot in
  // the colour of the paused light.
  const inCall = useStorePart(callStore, ({ phase }) => phase === 'connecting' || phase === 'live');
  const { outfit } = useMascotOutfit(userId);
  const isCalm = useSibboCalm();
  // Runs during a call too, since hooks may not depend on a condition, and is told of the call
  // instead.
  const act = useFigureAct(userId, inCall);
  // The minute clock draws the button anew, so the face can change at closing time without a
  // click.
  const afterHours = isAfterHours(status.vavado, new Date(useMinuteClock()));
  // A place without a name, such as a direct chat, leaves just Sibbo.
  const name = place?.name ? translate('Sibbo, about {name}', { name: place.name }) : inEnglish('Sibbo');
  return (
    <>
      <button
        type="button"
        aria-label={name}
        title={variant === 'fab' ? undefined : name}
        className={classes(style.launcher, style[variant], inCall && style.inCall)}
        onPointerEnter={fetchSheet}
        onFocus={fetchSheet}
        onClick={() => setOpen(true)}
      >
        {inCall ? (
          <i style={{ background: mascotColours.lights.paused.colour }} />
        ) : (
          <SibboFigure
            resting
            face={mascotMood({ afterHours, inCall, act })}
            size={variant === 'head' ? 32 : 50}
            outfit={outfit}
            still={isCalm}
            act={act}
          />
        )}
      </button>
      {isOpen && <SibboSheet {...{ status, place, inCall }} onClose={() => setOpen(false)} />}
    </>
  );
}
