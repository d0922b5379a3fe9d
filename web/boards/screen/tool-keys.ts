/*
 * Lets single letters choose a tool while a board is open, and works out which tool may stay when
 * rights change. Keys pressed while writing or with Ctrl, Meta or Alt are left alone.
 */
import { useEffect } from 'react';
import type { ToolKind } from '#shared/boards/placing.ts';
import type { BoardRights } from '#shared/boards/rights.ts';
import { isWriting } from '#web/foundation/is-writing.ts';

const toolShortcutKeys: Readonly<Record<string, { kind: ToolKind; needs?: 'canEdit' | 'canNotes' }>> = {
  v: { kind: 'select' },
  h: { kind: 'pan' },
  p: { kind: 'pen', needs: 'canEdit' },
  n: { kind: 'note', needs: 'canNotes' },
  t: { kind: 'text', needs: 'canEdit' },
  e: { kind: 'eraser', needs: 'canEdit' },
};

export function useToolKeys(rights: BoardRights, choose: (kind: ToolKind) => void): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.ctrlKey || event.metaKey || event.altKey || isWriting(event.target)) return;
      // Lower case, so that Shift and Caps Lock do not matter.
      const tool = toolShortcutKeys[event.key.toLowerCase()];
      if (tool && (!tool.needs || rights[tool.needs])) choose(tool.kind);
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [rights, choose]);
}

/** The tool that somebody is left with when their rights end. */
export function toolWithin({ canEdit, canNotes }: BoardRights, kind: ToolKind): ToolKind {
  // With `canNotes` alone a note tool stays, while a pen or `pan` becomes `select`. Without either
  // right `pan` stays and a note tool becomes `select`.
  if (canEdit || kind === 'select') return kind;
  return kind === (canNotes ? 'note' : 'pan') ? kind : 'select';
}
