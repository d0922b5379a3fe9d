/*
 * Lets those who may manage the organization make codes, end the visit that goes on and read about
 * earlier ones. Permission is checked first, and the parts that ask the server are mounted only
 * behind it. The body reads the access once and hands its codes to both the maker and the waiting
 * list, while the list of visits is a query of its own, so one can fail without the other.
 */
import { useState } from 'react';
import type { NewSupportCode, SupportVisit } from '#shared/records/support-visits.ts';
import { supportModeLabels, supportPrivacyLine } from '#shared/vocabulary/support-visits.ts';
import { shortTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { translate } from '#web/foundation/words.ts';
import { EndVisitButton } from './end-visit-button.tsx';
import { useSupportAccess, useSupportVisits } from './queries.ts';
import { SupportCodeMaker } from './support-code-maker.tsx';
import { SupportVisitCard } from './visit-card.tsx';
import style from './visits.module.css';
import { WaitingCodes } from './waiting-codes.tsx';

/** Where an organization lets Halvo Support in, and reads what they did. */
export function SupportAccessPage() {
  // Without this right the body is never mounted, so its two queries aren't sent from here either.
  const manages = useCan()('varno.manage');
  return (
    <>
      <PageHead
        title={translate('Get help from Halvo Support')}
        lead={translate('{hidden} You decide what they may do and for how long. You can end it any time.', {
          hidden: translate(supportPrivacyLine),
        })}
      />
      <SettingsColumn>
        {manages ? (
          <SupportAccessBody />
        ) : (
          <Notice kind="info">{translate('Only an Owner or Administrator can let Halvo Support in.')}</Notice>
        )}
      </SettingsColumn>
    </>
  );
}

/**
 * The code maker is drawn even before the access has been read or when reading fails. It then gets
 * an empty list and goes by the state that came with the code itself.
 */
function SupportAccessBody() {
  const { data: access, error } = useSupportAccess();
  // Kept here rather than in the maker because `WaitingCodes` needs the id as well. It lives in
  // memory alone: leaving the page loses the digits.
  const [held, setHeld] = useState<NewSupportCode | null>(null);
  return (
    <>
      {access?.liveVisit && <ConnectedVisit visit={access.liveVisit} />}
      <SupportCodeMaker held={held} onHold={setHeld} codes={access?.codes ?? []} />
      {!access && <ErrorNotice error={error} />}
      {access && <WaitingCodes codes={access.codes} heldId={held?.id} />}
      <SupportVisits />
    </>
  );
}

/**
 * The end is a fixed time of day, not a countdown. The section goes when a new answer has no
 * `liveVisit`.
 */
function ConnectedVisit({ visit }: { visit: SupportVisit }) {
  const { repFirstName: name, mode, expiresAt } = visit;
  return (
    <section className={classes(panel.panel, style.connected)} aria-label={translate('Connected')}>
      <i className={style.live} />
      <div>
        <b>{translate('{name} from Halvo Support is connected', { name })}</b>
        <small>
          {`${translate(supportModeLabels[mode])} · `}
          {translate('ends at {time}', { time: shortTimeText(expiresAt) })}
        </small>
      </div>
      <EndVisitButton visit={visit} />
    </section>
  );
}

function SupportVisits() {
  // No data and no error means the first read is still under way, so placeholders show. An error
  // shows only while there is no data: when a later read fails, the list already read stays.
  const { data: visits, error } = useSupportVisits();
  return (
    <section className={panel.panel} aria-labelledby="support-visits">
      <header className={panel.head}>
        <h2 id="support-visits">{translate('Support visits')}</h2>
      </header>
      {!visits && !error && <SkeletonRows rows={2} />}
      {!visits && <ErrorNotice error={error} />}
      {visits?.length === 0 && <p className={style.none}>{translate('No visits yet.')}</p>}
      <div className={classes(panel.rows, style.visits)}>
        {visits?.map((visit) => (
          <SupportVisitCard key={visit.id} visit={visit} />
        ))}
      </div>
    </section>
  );
}
