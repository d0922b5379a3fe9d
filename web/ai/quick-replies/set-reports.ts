import type { QuickReplySet } from '#shared/records/quick-replies.ts';
import type { QuickReplyOutcome } from '#shared/rules/quick-replies.ts';
import { gradeTextChange, isCallNotice } from '#shared/vocabulary/quick-replies.ts';

/** Nobody wants to answer what only announces a call. A set without items is told of to nobody. */
export function dropCallNoticeItems(set: QuickReplySet): QuickReplySet {
  const items = set.items.filter(({ text }) => text === undefined || !isCallNotice(text));
  return items.length === set.items.length ? set : { ...set, items, id: items.length > 0 ? set.id : null };
}

type Ending = Pick<QuickReplyOutcome, 'took' | 'how' | 'ended'>;

/** Tells the server once what became of each set that a text box showed. */
export function setReports(tell: (setId: string, outcome: QuickReplyOutcome) => void) {
  let current: QuickReplySet | null = null;
  let taken: number | null = null;
  const told = new Set<string>();

  function end(ending: Ending): void {
    const { id, place, items } = current ?? { id: null };
    if (id === null || !place || items.length === 0 || told.has(id)) return;
    told.add(id);
    tell(id, { place, slots: items.map(({ kind, ref }) => ({ kind, ref })), ...ending });
  }
  const ignored: Ending = { took: null, how: null, ended: 'ignored' };

  return {
    /** Another set takes the place of the one before, or none does. */
    follow: (next: QuickReplySet | null) => {
      if (next?.id !== current?.id) {
        end(ignored);
        taken = null;
      }
      current = next;
    },
    /** A text was put into the box. */
    took: (slot: number) => {
      taken = slot;
    },
    /** A reaction or a GIF has gone already. */
    used: (slot: number) => end({ took: slot, how: null, ended: 'used' }),
    sent: (text: string) => {
      const suggested = taken === null ? undefined : current?.items[taken]?.text;
      if (suggested === undefined) end(ignored);
      else end({ took: taken, how: gradeTextChange(suggested, text), ended: 'used' });
    },
    dismiss: () => end({ took: null, how: null, ended: 'dismissed' }),
  };
}
