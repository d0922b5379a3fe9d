/*
 * Puts together the settings page for calendars, apps, the time tracker and API keys. The
 * calendars come first for everybody; what follows depends on varno.manage, with a notice about
 * whom to ask in place of the team's sections. The page keeps no state and passes no props to the
 * sections, so each sees to its own data.
 */
import { inEnglish } from '#shared/words.ts';
import { CalendarsSection } from '#web/calendar/public/calendars-section.tsx';
import { useCan } from '#web/foundation/me.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { asEnglish, translate } from '#web/foundation/words.ts';
import { ApiKeysSection } from '../apps/api-keys-section.tsx';
import { ApiReference } from '../apps/api-reference.tsx';
import { AppsSection } from '../apps/apps-section.tsx';
import { TimeTrackerSection } from '../time-tracker/time-tracker-section.tsx';

/** What people connect with Halvo Varno: everyone their calendars, Owners and Administrators what is the team's. */
export function AppsAndApiPage() {
  const can = useCan();
  // The team's sections are left out altogether, not just hidden, so the hooks inside them don't
  // run for people without the permission.
  return (
    <>
      <PageHead
        title={translate('Apps and API')}
        lead={translate(
          'Connect Halvo Varno to the other tools your vavado uses: your Google Calendar, apps that post into channels or hear about new messages and tickets, “/” commands of their own, and scripts that use Halvo Varno’s API.',
        )}
      />
      <SettingsColumn>
        <CalendarsSection />
        {can('varno.manage') ? (
          <>
            <AppsSection />
            <TimeTrackerSection />
            <ApiKeysSection />
            <ApiReference />
          </>
        ) : (
          <Notice kind="info">
            {asEnglish(
              inEnglish(
                'Owners and Administrators add apps and API keys here. Ask one of them if your vavado needs one.',
              ),
            )}
          </Notice>
        )}
      </SettingsColumn>
    </>
  );
}
