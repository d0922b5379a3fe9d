/*
 * Lets a person dress their figure: whole outfits by the buttons on top, single pieces by the
 * tiles, and a switch for calm mode. It keeps no state of its own. Each click writes through
 * wearing.ts, and the pressed tile changes once the parent passes the new outfit back in. So the
 * parent has to read the outfit and the calm mode from those same stores.
 */
import type { ReactNode } from 'react';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Switch } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import {
  extraLabels,
  figureExtras,
  figureGlasses,
  figureHats,
  glassesLabels,
  hatLabels,
  lockedHats,
  type Outfit,
  plainOutfit,
  surpriseOutfit,
} from './outfits.ts';
import { SibboFigure } from './sibbo-figure.tsx';
import style from './wardrobe.module.css';
import { dressForSeason, setSibboCalm, wearOutfit } from './wearing.ts';

type SibboWardrobeProps = { userId: string; outfit: Outfit; isCalm: boolean; onDone: () => void };

/**
 * The outfit is what the figure wears now, whether the person chose it or the season did.
 */
export function SibboWardrobe({ userId, outfit, isCalm, onDone }: SibboWardrobeProps) {
  // Keeps a whole outfit even when one piece changes, and that ends dressing by season. Someone
  // who wears the hearts and heart glasses of February and clicks the bow tie keeps all three as
  // their own, in March too, until they choose to dress for today.
  const wear = (piece: Partial<Outfit>) => wearOutfit(userId, { ...outfit, ...piece });
  // Each tile shows its piece on an otherwise plain figure, so that it can be judged alone. All 21
  // figures are still, or they would all move at once. A locked hat goes in as lockedHat, which
  // greys it, and its button is disabled, so no click can wear it.
  return (
    <div className={style.wardrobe}>
      <div className={style.buttons}>
        <Button variant="secondary" onClick={() => dressForSeason(userId)}>
          {translate('Dress for today')}
        </Button>
        <Button variant="secondary" onClick={() => wear(surpriseOutfit(outfit))}>
          {translate('Surprise me')}
        </Button>
      </div>
      <Pieces title={translate('Hats')}>
        {figureHats.map((hat) =>
          lockedHats.includes(hat) ? (
            <button key={hat} type="button" disabled>
              <SibboFigure still size={44} lockedHat={hat} />
              {translate(hatLabels[hat])}
              <small>{translate('Earned later')}</small>
            </button>
          ) : (
            <button key={hat} type="button" aria-pressed={outfit.hat === hat} onClick={() => wear({ hat })}>
              <SibboFigure still size={44} outfit={{ ...plainOutfit, hat }} />
              {translate(hatLabels[hat])}
            </button>
          ),
        )}
      </Pieces>
      <Pieces title={translate('Glasses')}>
        {figureGlasses.map((glasses) => (
          <button
            key={glasses}
            type="button"
            aria-pressed={outfit.glasses === glasses}
            onClick={() => wear({ glasses })}
          >
            <SibboFigure still size={44} outfit={{ ...plainOutfit, glasses }} />
            {translate(glassesLabels[glasses])}
          </button>
        ))}
      </Pieces>
      <Pieces title={translate('Extras')}>
        {figureExtras.map((extra) => (
          <button
            key={extra}
            type="button"
            aria-pressed={outfit.extra === extra}
            onClick={() => wear({ extra })}
          >
            <SibboFigure still size={44} outfit={{ ...plainOutfit, extra }} />
            {translate(extraLabels[extra])}
          </button>
        ))}
      </Pieces>
      <label className={controls.choice}>
        <Switch checked={isCalm} onChange={({ target }) => setSibboCalm(target.checked)} />
        {translate('Calm mode: Sibbo keeps still')}
      </label>
      <p className={`${text.small} ${text.muted}`}>
        {translate('Only you see Sibbo’s outfit, on this phone. Nothing here is for sale.')}
      </p>
      <Button onClick={onDone}>{translate('Done|button')}</Button>
    </div>
  );
}

/**
 * The legend names the group for screen readers as well, which matters as the tiles within are
 * plain buttons.
 */
const Pieces = ({ title, children }: { title: string; children: ReactNode }) => (
  <fieldset className={style.pieces}>
    <legend>{title}</legend>
    <div>{children}</div>
  </fieldset>
);
