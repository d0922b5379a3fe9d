/*
 * Lays out the dressed Sibbo with a step's opening words beneath it, ready and happy unless the
 * step says otherwise.
 */
import type { ComponentProps, ReactNode } from 'react';
import { DressedSibbo } from '#web/assistant/public/dressed-sibbo.tsx';
import style from './steps.module.css';

/**
 * Taken from DressedSibbo's own props, so the two cannot drift apart.
 */
type RecorderStageProps = Pick<ComponentProps<typeof DressedSibbo>, 'light' | 'face'> & {
  children?: ReactNode;
};

/** The figure above a step's first words. */
export const RecorderStage = ({ light = 'ready', face = 'happy', children }: RecorderStageProps) => (
  <div className={style.stage}>
    <DressedSibbo {...{ light, face }} />
    {children}
  </div>
);
