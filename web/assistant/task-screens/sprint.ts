/** Tickets one after the other: the drafts that Sibbo has for them, and which one is next. */
import type { SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import { askQimoConsent } from '#web/foundation/qimo-consent.ts';
import { createStore, type Readable } from '#web/foundation/store.ts';
import { dismissAction } from '../queries.ts';
import { askTask, letGo } from './asking.ts';

export type Draft = { answer: SibboAnswer } | 'failed';

type Sprint = {
  /** How many of the tickets are behind the person. */
  place: number;
  drafts: ReadonlyMap<string, Draft>;
};

export const isReply = (action: SibboAction): action is SibboAction<'ticket.reply'> =>
  action.kind === 'ticket.reply';

export function createSprint(asker: string) {
  const store = createStore<Sprint>({ place: 0, drafts: new Map() });
  const asked = new Set<string>();
  const skipped = new Set<string>();
  const question = (ticketId: string) => ({ ask: 'reply', ticketId }) as const;
  // Copies the map instead of changing it, so whoever holds the earlier state keeps it as it was.
  const keep = (ticketId: string, draft: Draft) =>
    store.set((old) => ({ ...old, drafts: new Map(old.drafts).set(ticketId, draft) }));

  // Asks once per ticket. The id is noted before the await, so a second call returns at once even
  // while the first is still running, and also after a failure.
  async function draft(ticketId: string): Promise<void> {
    if (asked.has(ticketId)) return;
    asked.add(ticketId);
    try {
      const answer = await askTask(asker, question(ticketId));
      if (!skipped.has(ticketId)) {
        keep(ticketId, { answer });
        return;
      }
      // Nobody wants it any more.
      const late = answer.actions.filter((action) => isReply(action) && action.status === 'proposed');
      // The ticket was skipped during the wait, so its proposed replies are dismissed. With
      // allSettled a failed dismissal does not reach the catch below, which would mark the ticket
      // as failed.
      await Promise.allSettled(late.map(({ id }) => dismissAction(id)));
    } catch (error) {
      keep(ticketId, 'failed');
      askQimoConsent(error, () => {
        // The id has to go first, or the new call to draft would return at once. Taking 'failed'
        // out of the map makes the card show that Sibbo is drafting again.
        asked.delete(ticketId);
        store.set(({ place, drafts }) => ({
          place,
          drafts: new Map([...drafts].filter(([id]) => id !== ticketId)),
        }));
        void draft(ticketId);
      });
    }
  }

  return {
    state: store as Readable<Sprint>,
    draft,
    // Does not change the place; that takes a call to advance.
    skip: (ticketId: string) => {
      skipped.add(ticketId);
      letGo(asker, question(ticketId));
    },
    advance: () => store.set((old) => ({ ...old, place: old.place + 1 })),
  };
}
