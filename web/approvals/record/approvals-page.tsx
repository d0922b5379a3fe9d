/*
 * Shows the record of approval requests with tabs, filters, a spreadsheet download and a panel for
 * the details of one request. The address holds the tab and the filters: readFilters parses it on
 * each render, and a change in Tabs or FilterBar goes through show, which writes a new address and
 * so brings a new render. The parsed values make the query string that Requests loads its pages
 * with. Only the request whose details are open is kept in component state.
 */
import { Download } from 'lucide-react';
import { useState } from 'react';
import { useSearchParams } from 'react-router';
import { APPROVAL_STATES, type ApprovalTab, approvalStateLabels } from '#shared/vocabulary/approvals.ts';
import { queryString } from '#web/foundation/api.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { ownTimeZone } from '#web/foundation/time-zones.ts';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate } from '#web/foundation/words.ts';
import { approvalTypeKey, useApprovals, useApprovalTypes } from '../queries.ts';
import { approvalTabs, approvalTypeName } from '../words.ts';
import { ApprovalDetails } from './approval-details.tsx';
import { ApprovalRow } from './approval-row.tsx';
import { approvalsQueryString, type Filters, readFilters, tabsFor } from './filters.ts';
import style from './record.module.css';

/** The record of all requests. They are answered in chat. */
export function ApprovalsPage() {
  // Goes into both readFilters and tabsFor, so the tab that is accepted from the address and the
  // tabs that are offered follow the same permission.
  const manages = useCan()('varno.manage');
  const [address, setAddress] = useSearchParams();
  const { tab, filters } = readFilters(address, manages);
  // Built from the parsed values and not copied from the address, so other parameters drop out and
  // a refused tab is already replaced. It also serves as the key of Requests: another query mounts
  // that list anew.
  const query = approvalsQueryString(tab, filters);
  // The message id of the request whose details are open; null means that none are.
  const [detailsOf, setDetailsOf] = useState<string | null>(null);
  // Lays a change over what is set now. With the tab "mine" and the state "open", show({ from:
  // '2026-11-03' }) keeps both and adds the day. An empty string in the change replaces the old
  // value and so lifts that filter. Replacing the history entry means that Back leaves the page
  // instead of undoing one filter after another.
  const show = (change: Partial<Filters & { tab: ApprovalTab }>) =>
    setAddress(approvalsQueryString(change.tab ?? tab, { ...filters, ...change }), { replace: true });
  // The download link carries the same tab and filters as the list, plus the viewer's time zone,
  // so the two must go on being built from the same values.
  return (
    <>
      <PageHead
        title={translate('Approvals')}
        lead={translate(
          'Requests people asked colleagues to approve in chat. Answers are given on the card in the conversation; this page keeps the record.',
        )}
        actions={
          <a
            href={`/api/v1/approvals/export.csv${queryString({ tab, ...filters, tz: ownTimeZone() })}`}
            download
            className={buttonLook({ variant: 'secondary' })}
          >
            <Download />
            {translate('Download spreadsheet')}
          </a>
        }
      />
      <Tabs
        label={translate('Show')}
        tabs={tabsFor(manages).map((value) => ({ value, label: translate(approvalTabs[value]) }))}
        value={tab}
        onChange={(next) => show({ tab: next })}
      />
      <section
        id={`panel-${tab}`}
        role="tabpanel"
        aria-labelledby={`tab-${tab}`}
        className={classes(panel.panel, style.panel)}
      >
        <FilterBar filters={filters} onChange={show} />
        <Requests key={query} query={query} tab={tab} onDetails={setDetailsOf} />
      </section>
      {detailsOf && <ApprovalDetails messageId={detailsOf} onClose={() => setDetailsOf(null)} />}
    </>
  );
}

/**
 * Keeps nothing itself. Each control reports just its own field, and the parent's show fills in
 * the others.
 */
function FilterBar({
  filters,
  onChange,
}: {
  filters: Filters;
  onChange: (change: Partial<Filters>) => void;
}) {
  // Until the types have arrived, or if they fail to load, the list offers only "Any type" while
  // the other filters go on working.
  const types = useApprovalTypes().data ?? [];
  // The two days bound each other: with from at 2026-11-03, the To field gets that day as its min.
  // An empty day becomes undefined, so no bound is set.
  const { type, state, from, to } = filters;
  return (
    <div role="group" aria-label={translate('Filter')} className={style.filters}>
      <Select
        label={translate('Type')}
        value={type}
        onChange={({ target }) => onChange({ type: target.value })}
      >
        <option value="">{translate('Any type')}</option>
        {types.map((one) => (
          <option key={approvalTypeKey(one)} value={approvalTypeKey(one)}>
            {approvalTypeName(one)}
          </option>
        ))}
      </Select>
      <Select
        label={translate('State')}
        value={state}
        onChange={({ target }) => onChange({ state: target.value })}
      >
        <option value="">{translate('Any state')}</option>
        <option value="open">{translate('Still open')}</option>
        {APPROVAL_STATES.map((one) => (
          <option key={one} value={one}>
            {translate(approvalStateLabels[one])}
          </option>
        ))}
      </Select>
      <TextField
        type="date"
        label={translate('From')}
        max={to || undefined}
        value={from}
        onChange={({ target }) => onChange({ from: target.value })}
      />
      <TextField
        type="date"
        label={translate('To|time')}
        min={from || undefined}
        value={to}
        onChange={({ target }) => onChange({ to: target.value })}
      />
    </div>
  );
}

type RequestsProps = { query: string; tab: ApprovalTab; onDetails: (messageId: string) => void };

/**
 * Loads the record page by page for one query and shows the pages as a single list.
 */
function Requests({ query, tab, onDetails }: RequestsProps) {
  const { data, error, hasNextPage, isFetchingNextPage, fetchNextPage } = useApprovals(query);
  // An error takes the place of the list only when there is nothing to show. If loading a further
  // page fails, the rows that are already there stay.
  if (error && !data) return <ErrorNotice error={error} />;
  if (!data) return <SkeletonRows />;
  // Pages are joined in the order they were loaded, so what "Show older" brings is added at the
  // end.
  const requests = data.pages.flatMap((page) => page.data);
  if (requests.length === 0) {
    return <EmptyState tint="sky" title={translate('No approvals here')} text={emptyText(tab)} />;
  }
  // Rows are keyed by message id, so each keeps its identity when a further page arrives.
  return (
    <>
      <ul aria-label={translate('Approvals')} className={panel.rows}>
        {requests.map((request) => (
          <ApprovalRow
            key={request.messageId}
            request={request}
            onDetails={() => onDetails(request.messageId)}
          />
        ))}
      </ul>
      {hasNextPage && (
        <div className={style.more}>
          <Button variant="secondary" busy={isFetchingNextPage} onClick={() => void fetchNextPage()}>
            {translate('Show older')}
          </Button>
        </div>
      )}
    </>
  );
}

/**
 * Two tabs have words of their own and the rest share the last text, so a new tab gets the one
 * about filters unless a case is added here.
 */
function emptyText(tab: ApprovalTab): string {
  if (tab === 'mine') return translate('Nothing is waiting for your answer.');
  return tab === 'requests'
    ? translate('You have not asked for an approval yet. Type /approval in any chat to ask.')
    : translate('Nothing matches these filters.');
}
