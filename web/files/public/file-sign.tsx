/*
 * Draws a tinted icon for a kind of file: `kindGroup` reduces the kind to a group, and `SIGNS`
 * holds that group's icon and tone. The whole sign is hidden from screen readers, so whatever
 * stands around it has to name the file.
 */
import {
  File,
  FileSpreadsheet,
  FileText,
  Image,
  type LucideIcon,
  Music,
  Presentation,
  Video,
} from 'lucide-react';
import { type FileKind, type FileKindGroup, kindGroup } from '#shared/vocabulary/files.ts';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import tones from '#web/foundation/look/tones.module.css';
import type { Tint } from '#web/foundation/ui/badge.tsx';
import style from './file-sign.module.css';

/**
 * The `Record` type makes the compiler ask for an entry for each group. `file` has no tone, so its
 * sign gets no tint class.
 */
const SIGNS: Record<FileKindGroup, { Icon: LucideIcon; tone?: Tint }> = {
  picture: { Icon: Image, tone: 'sky' },
  video: { Icon: Video, tone: 'lilac' },
  audio: { Icon: Music, tone: 'lemon' },
  pdf: { Icon: FileText, tone: 'rose' },
  sheet: { Icon: FileSpreadsheet, tone: 'mint' },
  slides: { Icon: Presentation, tone: 'peach' },
  text: { Icon: FileText, tone: 'sky' },
  file: { Icon: File },
};

/** Stands for a file that has no picture. `named`: with its kind under the icon, where no other words tell it. */
export function FileSign({ kind, named = false }: { kind: FileKind; named?: boolean }) {
  const { Icon, tone } = SIGNS[kindGroup(kind)];
  return (
    <span className={classes(style.sign, tone && tones[tone])} aria-hidden="true">
      <Icon />
      {named && kind !== 'file' && <small>{kind === 'jpeg' ? inEnglish('JPG') : kind.toUpperCase()}</small>}
    </span>
  );
}
