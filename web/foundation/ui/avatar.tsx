import type { CSSProperties } from 'react';
import { classes } from '../look/classes.ts';
import tones from '../look/tones.module.css';
import style from './avatar.module.css';
import type { Tint } from './badge.tsx';

const TINTS: readonly Tint[] = ['sky', 'mint', 'peach', 'lilac', 'lemon', 'rose'];

/** The same seed has the same tint everywhere. */
export function avatarTint(seed: string): Tint {
  let hash = 0;
  for (let at = 0; at < seed.length; at++) hash = (hash * 31 + seed.charCodeAt(at)) >>> 0;
  return TINTS[hash % TINTS.length] ?? 'sky';
}

/** The first letters of the first and the last word. */
export function avatarInitials(name: string): string {
  const words = name.split(/\s+/).filter((word) => /[\p{L}\p{N}]/u.test(word));
  const [first = '?'] = words;
  const last = words.length > 1 ? words.at(-1) : '';
  return `${firstCharacter(first)}${firstCharacter(last)}`.toUpperCase();
}

/** A whole character, not half of a pair. */
const firstCharacter = (word = '') => /^./u.exec(word)?.[0] ?? '';

type AvatarProps = {
  name: string;
  /** What the tint is chosen from: an id keeps its colour when the name changes. */
  seed?: string;
  size?: number;
  square?: boolean;
  className?: string;
};

export function Avatar({ name, seed = name, size = 44, square = false, className }: AvatarProps) {
  return (
    <span
      aria-hidden="true"
      className={classes(style.avatar, tones[avatarTint(seed)], square && style.square, className)}
      style={{ '--size': `${size}px` } as CSSProperties}
    >
      {avatarInitials(name)}
    </span>
  );
}
