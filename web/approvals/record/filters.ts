/** Which requests the record shows, as its address says. */
import { APPROVAL_TABS, type ApprovalTab } from '#shared/vocabulary/approvals.ts';
import { queryString } from '#web/foundation/api.ts';

/**
 * An empty string means no filter. The values are plain text from the address and are not checked
 * here.
 */
export type Filters = { type: string; state: string; from: string; to: string };

/** What everyone asked is for Owners and Administrators. */
export const tabsFor = (manages: boolean): readonly ApprovalTab[] =>
  APPROVAL_TABS.filter((tab) => tab !== 'all' || manages);

/**
 * A tab that is absent, unknown or not open to this person becomes "mine": ?tab=all gives "mine"
 * when manages is false.
 */
export function readFilters(
  query: URLSearchParams,
  manages: boolean,
): { tab: ApprovalTab; filters: Filters } {
  const asked = query.get('tab');
  const get = (name: string) => query.get(name) ?? '';
  return {
    tab: tabsFor(manages).find((tab) => tab === asked) ?? 'mine',
    filters: { type: get('type'), state: get('state'), from: get('from'), to: get('to') },
  };
}

export const approvalsQueryString = (tab: ApprovalTab, { type, state, from, to }: Partial<Filters>): string =>
  queryString({ tab, type, state, from, to });
