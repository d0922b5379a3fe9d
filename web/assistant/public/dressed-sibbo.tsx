import { useMe } from '#web/foundation/me.tsx';
import type { FigureLight } from '../figure/colours.ts';
import type { Face } from '../figure/face.ts';
import { SibboFigure } from '../figure/sibbo-figure.tsx';
import { useMascotOutfit, useSibboCalm } from '../figure/wearing.ts';

type DressedSibboProps = { face?: Face; light?: FigureLight; size?: number };

/** The figure as the person dressed it. It keeps still while it listens, and where they want it calm. */
export function DressedSibbo({ face = 'happy', light = 'ready', size = 96 }: DressedSibboProps) {
  const { outfit } = useMascotOutfit(useMe().me.user.id);
  const isCalm = useSibboCalm();
  const still = isCalm || light === 'listening' || light === 'paused';
  return <SibboFigure {...{ face, light, outfit, size, still }} />;
}
