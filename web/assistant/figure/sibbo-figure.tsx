import { type CSSProperties, type RefObject, useEffect, useRef } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import type { FigureAct } from './acts.ts';
import { Antenna, Body, Eyes, Glow, Specs } from './body.tsx';
import { ExtraPiece, GlassesPiece, HatPiece } from './clothes.tsx';
import { type FigureLight, lightColour } from './colours.ts';
import { Effects } from './effects.tsx';
import type { Face } from './face.ts';
import style from './figure.module.css';
import { Group, Layer } from './layer.tsx';
import { type Hat, type Outfit, plainOutfit } from './outfits.ts';

type SibboFigureProps = {
  face?: Face;
  light?: FigureLight;
  outfit?: Outfit;
  /** In pixels. */
  size?: number;
  /** Never moves. */
  still?: boolean;
  /** Moves for a moment now and then: a figure that is always there must not keep the processor busy. */
  resting?: boolean;
  /** Its name, where it says something that stands nowhere else. */
  label?: string;
  /** A hat that nobody has earned yet, shown grey. */
  lockedHat?: Hat;
  act?: FigureAct | null;
};

export function SibboFigure({
  face = 'happy',
  light = 'ready',
  outfit = plainOutfit,
  size = 64,
  still = false,
  resting = false,
  label,
  lockedHat,
  act = null,
}: SibboFigureProps) {
  const figure = useRef<HTMLSpanElement>(null);
  useMomentsOfMotion(figure, resting && !still);
  const hat = lockedHat ?? outfit.hat;
  const colour = lightColour(light, face);
  // What a resting figure wears never moves by itself, and is one drawing: six would hold up the page that shows it.
  const Part = resting ? Group : Layer;
  const worn = (
    <>
      <Part>
        <ExtraPiece extra={outfit.extra} />
      </Part>
      <Part>{face === 'numbers' ? <Specs /> : <GlassesPiece glasses={outfit.glasses} />}</Part>
      <Part moves={lockedHat && style.locked}>
        <HatPiece hat={hat} />
      </Part>
      <Part>
        <Effects face={face} />
      </Part>
      <Part moves={style.glow}>
        <Glow hat={hat} colour={colour} />
      </Part>
      <Part>
        <Antenna hat={hat} colour={colour} />
      </Part>
    </>
  );
  return (
    <span
      ref={figure}
      {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}
      data-moving={still || resting ? undefined : 'on'}
      className={classes(style.figure, style[face], !still && act && style[act])}
      style={{ '--size': `${size}px` } as CSSProperties}
    >
      <span className={style.whole}>
        <Layer>
          <Body />
        </Layer>
        <Layer moves={style.eyes}>
          <Eyes face={face} />
        </Layer>
        {resting ? <Layer>{worn}</Layer> : worn}
      </span>
    </span>
  );
}

const EVERY_MS = 8000;
const MOMENT_MS = 500;

/** All figures move in the same moment: the browser draws anew once for them, not once for each. */
function useMomentsOfMotion(figure: RefObject<HTMLElement | null>, isOn: boolean): void {
  useEffect(() => {
    const { current } = figure;
    if (!isOn || !current) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      timer = setTimeout(move, EVERY_MS - (Date.now() % EVERY_MS));
    };
    const move = () => {
      // React draws nothing anew for it.
      current.dataset.moving = 'once';
      timer = setTimeout(() => {
        delete current.dataset.moving;
        wait();
      }, MOMENT_MS);
    };
    wait();
    return () => {
      clearTimeout(timer);
      delete current.dataset.moving;
    };
  }, [figure, isOn]);
}
