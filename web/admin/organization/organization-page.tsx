/*
 * Puts together the settings page of the organization from one read of its details. Those details
 * also carry the rights: canEdit decides on the notice, and canDelete on both the export and the
 * deletion. The recess and board switches get nothing from here, as they look up the role and
 * their settings themselves. The deletion dialog is opened from a small section at the end of the
 * page.
 */
import { useState } from 'react';
import type { OrganizationDetails } from '#shared/records/organizations.ts';
import { ERASED_AFTER_DAYS } from '#shared/vocabulary/organizations.ts';
import { formatDate } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { translate } from '#web/foundation/words.ts';
import { DataExportSection } from './data-export-section.tsx';
import { DeleteOrganizationDialog } from './delete-organization-dialog.tsx';
import { DetailsForm } from './details-form.tsx';
import { useOrganization } from './queries.ts';
import { BoardsSwitch, RecessSwitches } from './switches.tsx';

export function OrganizationPage() {
  const { data: details, error, isPending } = useOrganization();
  // Holds for the first read alone. A later read in the background does not bring the skeleton
  // back, which would unmount the form.
  if (isPending) return <SkeletonRows />;
  // Tests the data and not the error, so a failed later read leaves the page standing with the
  // details it had.
  if (!details) return <ErrorNotice error={error} />;
  // Without canDelete the export section is not mounted at all, so the list of exports is not
  // requested from this page either.
  const { name, createdAt, canEdit, canDelete } = details;
  return (
    <>
      <PageHead
        title={translate('Organization')}
        lead={translate('{name}, on Halvo Varno since {date}.', { name, date: formatDate(createdAt) })}
      />
      <SettingsColumn>
        {!canEdit && (
          <Notice kind="info">{translate('Only Owners and Administrators can change these details.')}</Notice>
        )}
        <DetailsForm details={details} />
        {canDelete && <DataExportSection />}
        <RecessSwitches />
        <BoardsSwitch />
        {canDelete && <Deletion details={details} />}
      </SettingsColumn>
    </>
  );
}

function Deletion({ details }: { details: OrganizationDetails }) {
  // The dialog is mounted just while this is true. Closing it throws away the typed name and any
  // error, and the next opening starts empty.
  const [isAsking, setAsking] = useState(false);
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Delete this organization')}</h2>
      <p>
        {translate(
          'Nobody will be able to open it, and its mailboxes stop receiving mail at once. Its conversations, tickets, email and files are erased for good {days} days later. Your Halvo Account and your other organizations are not affected.',
          { days: ERASED_AFTER_DAYS },
        )}
      </p>
      <footer>
        <Button variant="danger" onClick={() => setAsking(true)}>
          {translate('Delete organization…')}
        </Button>
      </footer>
      {isAsking && <DeleteOrganizationDialog name={details.name} onClose={() => setAsking(false)} />}
    </section>
  );
}
