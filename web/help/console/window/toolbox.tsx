/*
 * Draws the panel with the sections Fix, Session and Health, of which only the chosen one is
 * mounted, and the dialog that confirms a fix. The dialog stands outside the sections and follows
 * the preview in the fixes object: it opens when a preview arrives and closes when a confirmed fix
 * or a cancel clears it. A failed confirmation leaves the preview in place, so the dialog stays
 * open and shows the error.
 */
import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { RepVisit } from '#shared/records/support-visits.ts';
import { supportPrivacyLine } from '#shared/vocabulary/support-visits.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { openerOf } from '#web/foundation/ui/use-floating.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import type { VisitScope } from '../visit-scope.ts';
import { FixTab } from './fix-tab.tsx';
import { fixKindTables } from './fix-words.ts';
import { HealthTab } from './health-tab.tsx';
import type { Selection } from './selection.ts';
import { SessionTab } from './session-tab.tsx';
import type { VisitFixes } from './use-visit-fixes.ts';
import type { VisitLogEntry } from './visit-log.ts';
import type { VisitTab } from './visit-tabs.tsx';
import style from './window.module.css';

/**
 * The Fix button on a phone names this id in aria-controls, so both have to use the same constant.
 */
export const TOOLBOX_ID = 'visit-toolbox';

type Section = 'fix' | 'session' | 'health';

type ToolboxProps = {
  scope: VisitScope;
  visit: RepVisit;
  selection: Selection | null;
  log: readonly VisitLogEntry[];
  fixes: VisitFixes;
  /**
   * Read once, as the initial state; a later change of this prop moves nothing. The review passes
   * "session" to begin with the log.
   */
  first?: Section;
  onJump: (tab: VisitTab) => void;
  /**
   * Left out where the toolbox has a fixed place, and then no close button is drawn.
   */
  onClose?: (() => void) | undefined;
};

/** What the visitor can do, what they did, and how the organization is doing. */
export function Toolbox({
  scope,
  visit,
  selection,
  log,
  fixes,
  first = 'fix',
  onJump,
  onClose,
}: ToolboxProps) {
  const [section, setSection] = useState(first);
  const ref = useRef<HTMLElement>(null);
  // On a phone a button opens it, over what was there. That one gets the focus back.
  useEffect(() => {
    const opener = ref.current && openerOf(ref.current);
    // With no opener the focus stays where it is, and there is no cleanup to give it back.
    if (!opener) return undefined;
    ref.current?.focus({ preventScroll: true });
    return () => opener.focus({ preventScroll: true });
  }, []);
  const { preview } = fixes;
  // Set exactly while there is a preview. The title and the buttons take their words from the
  // table by kind, while the body shows the preview's own words for this one fix.
  const words = preview && fixKindTables[preview.kind];
  return (
    <section
      ref={ref}
      id={TOOLBOX_ID}
      tabIndex={-1}
      aria-label={translate('Toolbox')}
      className={style.toolbox}
    >
      <header>
        <h2>{translate('Toolbox')}</h2>
        {onClose && (
          <IconButton size="sm" label={translate('Close Toolbox')} icon={<X />} onClick={onClose} />
        )}
      </header>
      <Tabs
        label={translate('Toolbox sections')}
        value={section}
        onChange={setSection}
        tabs={[
          { value: 'fix', label: translate('Fix') },
          { value: 'session', label: translate('Session') },
          { value: 'health', label: translate('Health') },
        ]}
      />
      <div
        id={`panel-${section}`}
        role="tabpanel"
        aria-labelledby={`tab-${section}`}
        className={style.toolboxPanel}
      >
        {section === 'fix' && <FixTab scope={scope} visit={visit} selection={selection} fixes={fixes} />}
        {section === 'session' && <SessionTab log={log} shown={visit.shown} />}
        {section === 'health' && <HealthTab scope={scope} onJump={onJump} />}
      </div>
      <footer>{translate(supportPrivacyLine)}</footer>
      {preview && words && (
        <ConfirmDialog
          open
          title={translate(words.title)}
          text={
            <div className={style.question}>
              <p>{translateSaid(preview.words)}</p>
              <p>{translate("This is recorded in the vavado's Support visits.")}</p>
              <ErrorNotice error={fixes.confirmError} />
            </div>
          }
          confirmLabel={translate(words.confirm)}
          danger={words.danger}
          busy={fixes.busy}
          onConfirm={fixes.confirm}
          onCancel={fixes.cancel}
        />
      )}
    </section>
  );
}
