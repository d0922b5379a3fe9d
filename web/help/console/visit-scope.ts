/** The visit that this tab has open. It is still there when the page is loaded anew, and gone in another tab. */
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';

export type VisitScope = { visitId: string; organizationId: string };

const KEY = 'varno.support.visit';

export const storedSupportVisit = {
  read(): VisitScope | null {
    try {
      const { visitId, organizationId } = JSON.parse(readFromTab(KEY) ?? 'null') as Record<string, unknown>;
      return typeof visitId === 'string' && typeof organizationId === 'string'
        ? { visitId, organizationId }
        : null;
    } catch {
      return null;
    }
  },
  write: ({ visitId, organizationId }: VisitScope): void =>
    keepInTab(KEY, JSON.stringify({ visitId, organizationId })),
  clear: (): void => keepInTab(KEY, null),
};
