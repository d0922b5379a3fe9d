import panel from '#web/foundation/look/panel.module.css';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { CalendarsSection } from './public/calendars-section.tsx';

/** What people connect with Halvo Varno: so far their calendars. */
export const AppsAndApiPage = () => (
  <>
    <PageHead title={translate('Apps and API')} />
    <div className={panel.column}>
      <CalendarsSection />
    </div>
  </>
);
