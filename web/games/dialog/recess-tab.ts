import type { ComponentType } from 'react';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { Word } from '#shared/words.ts';
import type { GameKind } from '../catalogue.ts';
import type { Invitation } from './use-invitation.ts';

/** `firstKind`: the game with which the dialog was opened. */
export type RecessTabProps = { invitation: Invitation; firstKind: GameKind | null; onClose: () => void };

export type RecessTab = {
  value: string;
  label: Word;
  /** Without settings, which are still on their way, everything counts as on. */
  isOn: (settings: VavadoSettings | undefined) => boolean;
  /** It posts something: the dialog shows the time that is left, and asks where it goes. */
  isPosting: boolean;
  /** Has the role `tabpanel` and the id `panel-` with its value. */
  Panel: ComponentType<RecessTabProps>;
};
