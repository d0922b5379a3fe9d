/*
 * Puts the settings cards together around one status query. The on/off card appears as soon as
 * there is a status; the rest follow when the assistant is on, and the limit, setup and business
 * profile also need the right to manage. The status and that right are worked out here and handed
 * down, so the cards agree on them.
 */
import { Link } from 'react-router';
import { inEnglish } from '#shared/words.ts';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { useQimoStatus } from '#web/foundation/queries.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { translate } from '#web/foundation/words.ts';
import { AutoAssignSection } from '../assigning/auto-assign-section.tsx';
import { BusinessProfileCard } from '../profile/business-profile-card.tsx';
import { SetupSection } from '../setup/setup-section.tsx';
import { QimoCrmCard } from './crm-card.tsx';
import { QimoLimitCard } from './limit-card.tsx';
import { QimoConsentCard, QimoOnOffCard } from './on-off-card.tsx';
import { QuickRepliesCard } from './quick-replies-card.tsx';
import { ReplyDraftsCard } from './reply-drafts-card.tsx';

/** Where a team switches Halvo Qimo on and sets what it does, and where each person allows it. */
export function QimoSettingsPage() {
  const { data: status, error, isPending } = useQimoStatus();
  // `useCan` gives back a function that is asked at once for this one right.
  const manages = useCan()('varno.manage');
  // A status not loaded yet counts as off, so the page opens with the plain title.
  const isOn = status?.enabled === true;
  // Skeleton and error are tied to a missing status, so a failed refresh leaves the cards in
  // place. Cards behind `enabled` are not mounted while it is off: their own queries, such as the
  // one for the limit, wait until then, and text typed but not saved is lost when the assistant is
  // switched off.
  return (
    <>
      <PageHead
        title={isOn ? translate('Halvo Qimo settings') : inEnglish('Halvo Qimo')}
        eyebrow={
          isOn ? (
            <Link to="/app/ketto-ai" className={text.link}>
              {translate('Back to the review')}
            </Link>
          ) : (
            // Its place is kept, so that the switch stays under the hand that turns it.
            '\u00a0'
          )
        }
        lead={translate(
          'Your inbox assistant: reply drafts, summaries, sorting help, and setting up Halvo Varno by just saying what you want.',
        )}
      />
      <SettingsColumn>
        {!status && (isPending ? <SkeletonRows rows={4} /> : <ErrorNotice error={error} />)}
        {status && <QimoOnOffCard status={status} manages={manages} />}
        {status?.enabled && (
          <>
            <QimoConsentCard status={status} />
            <QimoCrmCard status={status} />
            <ReplyDraftsCard status={status} manages={manages} />
            <QuickRepliesCard status={status} manages={manages} />
            <AutoAssignSection status={status} manages={manages} />
            {manages && (
              <>
                <QimoLimitCard />
                <SetupSection />
                <BusinessProfileCard />
              </>
            )}
          </>
        )}
      </SettingsColumn>
    </>
  );
}
