/*
 * Lays out a running visit: a bar with the timer and the ways out, a side with the tabs, the pane
 * of the chosen tab, and the toolbox. LiveSession holds the tab, the selection, the conversation
 * and the fixes and hands them down, so a choice in the pane reaches the toolbox and a jump from
 * the toolbox reaches the pane. Ending the visit does not close this view directly: the visit is
 * refreshed, and its new status makes the session window show the ended card instead.
 */
import { useMutation } from '@tanstack/react-query';
import { LogOut, Wrench, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { RepVisit } from '#shared/records/support-visits.ts';
import { type SupportFix, supportModeLabels, supportPrivacyLine } from '#shared/vocabulary/support-visits.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import text from '#web/foundation/look/text.module.css';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import visits from '../../visits/visits.module.css';
import { VisitConversationList } from '../panes/conversation-list.tsx';
import { VisitPane } from '../panes/visit-pane.tsx';
import {
  endVisit,
  refreshVisit,
  useVisitConversations,
  useVisitMailboxes,
  useVisitOverview,
} from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';
import { fixKindTables } from './fix-words.ts';
import type { Selection } from './selection.ts';
import { TOOLBOX_ID, Toolbox } from './toolbox.tsx';
import { useVisitFixes } from './use-visit-fixes.ts';
import type { AddToLog, VisitLogEntry } from './visit-log.ts';
import { PANE_ID, tabId, type VisitTab, VisitTabs, visitTabs } from './visit-tabs.tsx';
import { VisitTimer } from './visit-timer.tsx';
import style from './window.module.css';

type LiveSessionProps = {
  scope: VisitScope;
  visit: RepVisit;
  log: { entries: readonly VisitLogEntry[]; add: AddToLog };
  /** On a phone, where it is a sheet. */
  isToolboxOpen: boolean;
  onToolbox: (open: boolean) => void;
  onLeave: () => void;
};

/** While the visit goes on: the organization on one side, what can be put right on the other. */
export function LiveSession({ scope, visit, log, isToolboxOpen, onToolbox, onLeave }: LiveSessionProps) {
  const isPhone = usePhoneLayout();
  const [tab, setTab] = useState<VisitTab>('overview');
  // What the toolbox would fix. It is cleared on a change of tab and after a device is signed out,
  // but kept after a ticket fix, so the opposite fix is at hand.
  const [selection, setSelection] = useState<Selection | null>(null);
  // Held here because both the side list and the pane can pick one, and because the pane is
  // mounted anew for each tab. The conversation is thus still chosen when one comes back to Chat.
  const [conversationId, setConversationId] = useState<string | null>(null);
  const fixes = useVisitFixes(scope, noteFix);
  // The refresh is what brings in the ended status. Without it the window would go on showing a
  // live visit until the visit was read again some other way.
  const ending = useMutation({ mutationFn: () => endVisit(scope), onSuccess: () => refreshVisit(scope) });
  const title = useRef<HTMLHeadingElement>(null);
  // Puts the focus on the heading once, on mounting. The heading has tabIndex -1, so code can
  // focus it without making it a stop for the Tab key.
  useEffect(() => title.current?.focus({ preventScroll: true }), []);

  // Runs after a fix is confirmed, not at its preview, and before useVisitFixes refreshes the
  // visit. It logs the fix and then brings the selection in line with it.
  function noteFix(kind: SupportFix) {
    log.add('fix', translate(fixKindTables[kind].done));
    // A signed out device leaves nothing to act on. A mailbox stays selected and can be read
    // again.
    if (kind === 'device_sign_out') setSelection(null);
    if (kind !== 'ticket_trash' && kind !== 'ticket_restore') return;
    const trashed = kind === 'ticket_trash';
    // The function form looks at the selection of this moment, and leaves null or another kind as
    // it is. The new `since` keeps useSelectionNow from undoing the change with older data: with
    // `since` at 5000, a thread read at 4000 is passed over and one read at 6000 counts.
    setSelection((now) => (now?.kind === 'ticket' ? { ...now, trashed, since: Date.now() } : now));
  }
  // Picks in the pane and changes of tab go through here, so the error of a refused preview
  // disappears together with the choice it was about.
  function select(next: Selection | null) {
    fixes.forget();
    setSelection(next);
  }
  // Serves both the tabs at the side and the tiles in the Health section.
  function changeTab(next: VisitTab) {
    // This comes before the early return on purpose: on a phone with Tickets open, pressing the
    // tickets tile changes no tab but still has to close the sheet that covers it.
    onToolbox(false);
    // Picking the current tab again keeps the selection and logs nothing.
    if (next === tab) return;
    setTab(next);
    select(null);
    // The first tab is set by useState and does not pass here, so Overview is logged only when one
    // returns to it.
    const label = visitTabs.find(({ value }) => value === next)?.label;
    if (label) log.add('viewed', translate('Looked at {view}', { view: translate(label) }));
  }
  // One element for two places: beside the pane on a wide window, in a sheet on a phone. In the
  // sheet it is mounted at each opening, so it starts at its first section again. The close button
  // appears only when onClose is given, so only on a phone.
  const toolbox = (
    <Toolbox
      scope={scope}
      visit={visit}
      selection={selection}
      log={log.entries}
      fixes={fixes}
      onJump={changeTab}
      onClose={isPhone ? () => onToolbox(false) : undefined}
    />
  );
  // The pane shows fixes.error although the Fix section does too, so a refusal is still seen when
  // the toolbox is closed or at another section.
  return (
    <div className={style.session}>
      <SessionBar
        visit={visit}
        titleRef={title}
        isPhone={isPhone}
        hasSelection={selection !== null}
        isToolboxOpen={isToolboxOpen}
        onToolbox={() => onToolbox(!isToolboxOpen)}
        onOver={() => refreshVisit(scope)}
        onLeave={onLeave}
        ending={ending}
      />
      <SessionSide
        scope={scope}
        name={visit.organizationName}
        isPhone={isPhone}
        tab={tab}
        onTab={changeTab}
        conversationId={conversationId}
        onConversation={setConversationId}
      />
      {/* What it shows may be longer than the window: the keyboard scrolls it. */}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex */}
      <div id={PANE_ID} role="tabpanel" tabIndex={0} aria-labelledby={tabId(tab)} className={style.pane}>
        <ErrorNotice error={fixes.error ?? ending.error} />
        <VisitPane
          key={tab}
          tab={tab}
          scope={scope}
          selection={selection}
          onSelect={select}
          conversationId={conversationId}
          onConversation={setConversationId}
        />
      </div>
      {!isPhone && toolbox}
      {isPhone && isToolboxOpen && (
        <>
          <button
            type="button"
            aria-label={translate('Close the toolbox')}
            className={style.scrim}
            onClick={() => onToolbox(false)}
          />
          {toolbox}
        </>
      )}
      <div className={style.foot}>
        <span>{translate(supportPrivacyLine)}</span>
        <span>{translate('Rep: {name}', { name: visit.repFirstName })}</span>
      </div>
    </div>
  );
}

type SessionBarProps = {
  visit: RepVisit;
  titleRef: React.RefObject<HTMLHeadingElement | null>;
  isPhone: boolean;
  hasSelection: boolean;
  isToolboxOpen: boolean;
  onToolbox: () => void;
  /**
   * Handed to the timer. LiveSession answers with a refresh, so the view changes by the status of
   * the visit as read again, not by the timer alone.
   */
  onOver: () => void;
  onLeave: () => void;
  /**
   * The part of the mutation that the bar uses. `then` belongs to a single call, and its onSuccess
   * runs after the one given to useMutation. If the refresh has already taken this view away it is
   * not called, which does no harm, as the dialog is gone too.
   */
  ending: { mutate: (_: void, then: { onSuccess: () => void }) => void; isPending: boolean; error: unknown };
};

/**
 * On a phone the toolbox is out of sight, so the bar adds a button for it, with a dot while
 * something is selected. Leaving happens at once; ending asks first.
 */
function SessionBar({ visit, titleRef, isPhone, ending, ...bar }: SessionBarProps) {
  const { organizationName, mode, level, expiresAt } = visit;
  // Success and cancel close the dialog. After a failure it stays open with the error inside, so
  // one can confirm again.
  const [isAsking, setAsking] = useState(false);
  return (
    <div className={style.bar}>
      <i className={visits.live} />
      <h1 ref={titleRef} tabIndex={-1} dir="auto" className={text.clip} title={organizationName}>
        {organizationName}
      </h1>
      <Badge tone={mode === 'fix' ? 'warn' : undefined}>{translate(supportModeLabels[mode])}</Badge>
      <Badge>{translate('Level {n}', { n: level })}</Badge>
      <VisitTimer expiresAt={expiresAt} onOver={bar.onOver} />
      <span className={style.actions}>
        {isPhone && (
          <Button
            variant="secondary"
            size="sm"
            icon={<Wrench />}
            aria-expanded={bar.isToolboxOpen}
            aria-controls={TOOLBOX_ID}
            onClick={bar.onToolbox}
          >
            {translate('Fix')}
            {bar.hasSelection && (
              <i role="img" aria-label={translate('Something is selected')} className={style.dot} />
            )}
          </Button>
        )}
        <Button
          variant="ghost"
          size="sm"
          icon={<LogOut className="icon-flip" />}
          title={translate('Keeps the visit open')}
          onClick={bar.onLeave}
        >
          <span className={classes(isPhone && text.hidden)}>{translate('Leave window')}</span>
        </Button>
        <Button variant="danger-solid" size="sm" icon={isPhone && <X />} onClick={() => setAsking(true)}>
          {translate('End session')}
        </Button>
      </span>
      <ConfirmDialog
        open={isAsking}
        title={translate('End this visit now?')}
        text={
          <div className={style.question}>
            <p>
              {translate('Halvo Support loses access to {vavado} now. Nothing else changes.', {
                vavado: organizationName,
              })}
            </p>
            <ErrorNotice error={ending.error} />
          </div>
        }
        confirmLabel={translate('End visit')}
        danger
        busy={ending.isPending}
        onConfirm={() => ending.mutate(undefined, { onSuccess: () => setAsking(false) })}
        onCancel={() => setAsking(false)}
      />
    </div>
  );
}

type SessionSideProps = {
  scope: VisitScope;
  name: string;
  isPhone: boolean;
  tab: VisitTab;
  onTab: (tab: VisitTab) => void;
  conversationId: string | null;
  onConversation: (id: string) => void;
};

function SessionSide({ scope, name, isPhone, tab, onTab, conversationId, onConversation }: SessionSideProps) {
  // Counts as 0 until the overview is there, so no mark is drawn. The mark tests `waiting > 0`
  // because React would print a bare 0.
  const waiting = useVisitOverview(scope).data?.tickets.needsReply ?? 0;
  const hasError = useVisitMailboxes(scope).data?.data.some(({ lastError }) => lastError !== null) ?? false;
  // A hook has to be called at each render, so the tab goes in as an argument instead of standing
  // in a condition around the call.
  const conversations = useVisitConversations(scope, tab === 'chat');
  return (
    <div className={style.side}>
      <p>
        <Avatar name={name} size={36} />
        <b dir="auto">{name}</b>
      </p>
      <VisitTabs
        value={tab}
        onChange={onTab}
        isVertical={!isPhone}
        marks={{
          tickets: waiting > 0 && (
            <span className={style.count}>
              {waiting}
              <span className={text.hidden}> {translate('need a reply')}</span>
            </span>
          ),
          mailboxes: hasError && (
            <i role="img" aria-label={translate('A mailbox has an error')} className={style.dot} />
          ),
        }}
      />
      {!isPhone && tab === 'chat' && (
        <VisitConversationList
          compact
          query={conversations}
          current={conversationId}
          onPick={onConversation}
        />
      )}
    </div>
  );
}
