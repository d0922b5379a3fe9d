import { Lock } from 'lucide-react';
import type { ShownItemKind } from '#shared/vocabulary/support-visits.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';
import { joined } from './pane-parts.tsx';
import style from './panes.module.css';

/** FNV-1a over the text's units. */
function hashOf(text: string): number {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at += 1) {
    // oxlint-disable-next-line no-bitwise
    hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  }
  // oxlint-disable-next-line no-bitwise
  return hash >>> 0;
}

/** The widths, in per cent, of the two lines in place of the words: for one item always the same. */
export function hiddenItemBars(id: string, hash = hashOf(id)): [first: number, second: number] {
  return [45 + (hash % 46), 20 + (Math.floor(hash / 46) % 41)];
}

const HIDDEN: Record<ShownItemKind, Word> = {
  message: wordKey('Message hidden'),
  email: wordKey('Email hidden'),
  file: wordKey('File hidden'),
};

type HiddenItemProps = {
  id: string;
  kind: ShownItemKind;
  /** What may be known of it. */
  facts: readonly (string | null | undefined | false)[];
  dense?: boolean;
};

/** Stands for what nobody has shown: that it is there, and what is known of it. */
export function HiddenItem({ id, kind, facts, dense = false }: HiddenItemProps) {
  const [first, second] = hiddenItemBars(id);
  return (
    <div className={style.hidden}>
      <div aria-hidden="true">
        {!dense && <b />}
        <Lock />
        <span>
          <i style={{ inlineSize: `${first}%` }} />
          <i style={{ inlineSize: `${second}%` }} />
        </span>
      </div>
      <small>{joined(translate(HIDDEN[kind]), ...facts)}</small>
    </div>
  );
}
