/** The visit that this tab has open. It is still there when the page is loaded anew, and gone in another tab. */
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';

export type VisitScope = { visitId: string; organizationId: string };

const KEY = 'varno.support.visit';

export const storedSupportVisit = {
  read(): VisitScope | null {
    const { visitId, organizationId } = keptRecord<VisitScope>(readFromTab(KEY));
    return typeof visitId === 'string' && typeof organizationId === 'string'
      ? { visitId, organizationId }
      : null;
  },
  write: ({ visitId, organizationId }: VisitScope): void =>
    keepInTab(KEY, JSON.stringify({ visitId, organizationId })),
  clear: (): void => keepInTab(KEY, null),
};
