import { LifeBuoy } from 'lucide-react';
import type { RepVisit } from '#shared/records/support-visits.ts';
import { supportModeLabels } from '#shared/vocabulary/support-visits.ts';
import { evenTimeText } from '#web/foundation/format.ts';
import { BesidePage } from '#web/foundation/ui/beside-page.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './entry.module.css';

/** The code was right: tells so for a moment, before the window opens. */
export const ConnectingScreen = ({ visit }: { visit: RepVisit }) => (
  <BesidePage>
    <div role="status" aria-live="polite" className={style.connecting}>
      <span aria-hidden="true">
        <i />
        <i />
        <i />
        <LifeBuoy />
      </span>
      <h2>{translate('Connecting to {vavado}…', { vavado: visit.organizationName })}</h2>
      <p>
        {translate('Opening a {mode} session · ends at {time}', {
          mode: translate(supportModeLabels[visit.mode]),
          time: evenTimeText(visit.expiresAt),
        })}
      </p>
    </div>
  </BesidePage>
);
