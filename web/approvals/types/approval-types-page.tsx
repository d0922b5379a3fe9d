/*
 * Renders the page on which approval types are set up. Somebody without the permission sees a
 * notice in place of the settings, and because the two queries live in the inner component, the
 * page does not run them for that person. The inner component waits for both, then hands the
 * switched-off kinds to the built-in section and the custom types to the other.
 */
import { useCan } from '#web/foundation/me.tsx';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { translate } from '#web/foundation/words.ts';
import { useApprovalTypes } from '../queries.ts';
import { BuiltInApprovalTypes } from './built-in-approval-types.tsx';
import { OwnApprovalTypes } from './own-approval-types.tsx';

/** What people can ask colleagues to approve. */
export function ApprovalTypesPage() {
  const manages = useCan()('varno.manage');
  return (
    <>
      <PageHead
        title={translate('Approvals')}
        lead={translate(
          'What people can ask colleagues to approve in chat. Each request keeps its answers and history, and is listed on the Approvals page.',
        )}
      />
      <SettingsColumn>
        {manages ? (
          <ApprovalTypesContent />
        ) : (
          <Notice kind="info">{translate('Owners and Administrators set up approvals.')}</Notice>
        )}
      </SettingsColumn>
    </>
  );
}

function ApprovalTypesContent() {
  const settings = useVavadoSettings();
  const types = useApprovalTypes();
  if (settings.isPending || types.isPending) return <SkeletonRows />;
  // Tests for data and not for an error, so data loaded earlier stays on screen if a later refetch
  // fails.
  if (!settings.data || !types.data) return <ErrorNotice error={settings.error ?? types.error} />;
  return (
    <>
      <BuiltInApprovalTypes off={settings.data.approvalsBuiltinOff} />
      <OwnApprovalTypes types={types.data.filter(({ kind }) => kind === 'custom')} />
    </>
  );
}
