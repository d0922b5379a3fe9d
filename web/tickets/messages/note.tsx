import type { ReactNode } from 'react';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import style from './note.module.css';

/** A line under a message: what became of it, first in a word and then in a sentence. */
export function Note({ tone, badge, children }: { tone: Tone; badge: string; children: ReactNode }) {
  return (
    <p className={style.note}>
      <Badge tone={tone}>{badge}</Badge>
      <span>{children}</span>
    </p>
  );
}
