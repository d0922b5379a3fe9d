/*
 * Shows the calendars that can be read, from one query with two sources: those the CRM holds, and
 * those in varno. Without a CRM each known provider gets a row, connected or not, so it can be
 * offered. With a CRM its own list comes first, and a provider follows below only if varno has it.
 */
import { ExternalLink } from 'lucide-react';
import type { SibboCalendars } from '#shared/records/calendars.ts';
import { CALENDAR_PROVIDERS, type CalendarProvider } from '#shared/vocabulary/calendars.ts';
import { inEnglish } from '#shared/words.ts';
import { CalendarAnswer } from '#web/calendar/public/calendar-answer.tsx';
import { CalendarProviderRow } from '#web/calendar/public/calendar-provider-row.tsx';
import { CrmLinkTo } from '#web/crm/public/crm-link-to.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './memory.module.css';
import { useSibboCalendars } from './queries.ts';
import { crmMemoryStatusTexts } from './words.ts';

/**
 * The error shows only while nothing has loaded; once there are calendars, a failed refresh leaves
 * them as they are. With a CRM and an empty varno, both the second heading and the second list are
 * left out.
 */
export function MemoryCalendarsSection() {
  const { data: calendars, error } = useSibboCalendars();
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Calendars Sibbo can read')}</h2>
      <p>
        {translate(
          "Sibbo only reads your calendar. It never changes it, and teammates see only when you're busy.",
        )}
      </p>
      <CalendarAnswer />
      {!calendars && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {calendars?.crm && <CrmCalendarsList crm={calendars.crm} />}
      {calendars?.crm && calendars.varno.length > 0 && (
        <h3 className={style.also}>{translate('Also connected in Halvo Varno')}</h3>
      )}
      {calendars && (!calendars.crm || calendars.varno.length > 0) && (
        <ul className={classes(panel.rows, style.calendars)}>
          {CALENDAR_PROVIDERS.map((provider) => connectionAt(provider, calendars))
            // With a CRM, that is where people connect their calendars.
            .filter(({ connected }) => connected || !calendars.crm)
            .map((calendar) => (
              <CalendarProviderRow key={calendar.provider} calendar={calendar} />
            ))}
        </ul>
      )}
    </section>
  );
}

/**
 * Joins one provider with its entry in varno. Taking varno out leaves the flags in offered, where
 * the provider's name is the key for available. Without an entry the result is not connected, with
 * email null and no problem.
 */
function connectionAt(provider: CalendarProvider, { varno, ...offered }: SibboCalendars) {
  // Only the first entry of a provider counts, so each provider yields one row, which lets the
  // list use it as key.
  const known = varno.find((calendar) => calendar.provider === provider);
  return {
    provider,
    available: offered[provider],
    connected: known !== undefined,
    email: known?.email ?? null,
    problem: known?.problem ?? false,
  };
}

/**
 * The last name is what remains after three comparisons, so a further provider needs its own
 * branch before it.
 */
function calendarProviderName(provider: string): string {
  if (provider === 'google') return translate('Google');
  if (provider === 'microsoft') return translate('Outlook');
  return provider === 'icloud' ? inEnglish('iCloud') : inEnglish('Zoom');
}

/**
 * Somebody who is no member gets only the first row, with a note. When the CRM is silent, the note
 * that it is unavailable takes the place of the Connected badge, but the calendars and the link
 * are still listed.
 */
function CrmCalendarsList({ crm }: { crm: NonNullable<SibboCalendars['crm']> }) {
  const { member, calendars, manageUrl, silent = false } = crm;
  const isPage = manageUrl !== null && /^https?:\/\//i.test(manageUrl);
  return (
    <ul className={classes(panel.rows, style.calendars)}>
      <li className={panel.row}>
        <div className={panel.text}>
          <b>{inEnglish('Halvo CRM')}</b>
          {silent && <small>{translate(crmMemoryStatusTexts.unavailable)}</small>}
          {!member && <small>{translate("You're not in Halvo CRM yet.")}</small>}
        </div>
        {member && !silent && (
          <Badge tone="good" dot>
            {translate('Connected')}
          </Badge>
        )}
      </li>
      {member &&
        calendars.map(({ provider, label, status }, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- somebody may have two of the same name
          <li key={place} className={panel.row}>
            <div className={panel.text}>
              <b>{calendarProviderName(provider)}</b>
              <small>
                <bdi>{label}</bdi>
              </small>
            </div>
            {status === 'attention' && (
              <Badge tone="bad" dot>
                {translate('Needs attention')}
              </Badge>
            )}
          </li>
        ))}
      {member && isPage && (
        <li className={panel.row}>
          <CrmLinkTo href={manageUrl} className={buttonLook({ variant: 'secondary', size: 'sm' })}>
            <ExternalLink />
            {translate('Manage in Halvo CRM')}
          </CrmLinkTo>
        </li>
      )}
    </ul>
  );
}
