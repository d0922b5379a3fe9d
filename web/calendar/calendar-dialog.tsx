/*
 * Opens a drawer with the person's calendar and decides what stands in it. The typed text gives
 * the first tab and a title, while the calendar status chooses between waiting, an error, a
 * notice, the way to connect, and the tabs. From an agenda one gets to the form by a change of
 * tab, and the finished form closes the drawer.
 */
import { type ReactNode, useState } from 'react';
import type { CalendarConnection } from '#shared/records/calendars.ts';
import type { Conversation } from '#shared/records/chat.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { BrowserWaitNotice } from '#web/mail/public/browser-wait-notice.tsx';
import { CalendarAgenda } from './calendar-agenda.tsx';
import { type CalendarTab, parseCalendarText } from './calendar-start.ts';
import { useConnectCalendar } from './connect-calendar.ts';
import { NewEventForm } from './new-event-form.tsx';
import { useCalendarStatus } from './queries.ts';

type CalendarDialogProps = { conversation: Conversation; text: string; onClose: () => void };

/** The person's own day, from any conversation, and a new event with the people there. */
export function CalendarDialog({ conversation, text: typed, onClose }: CalendarDialogProps) {
  const start = parseCalendarText(typed);
  // What was typed sets only the first tab; from then on the person's choice counts.
  const [tab, setTab] = useState(start.tab);
  const { data, error } = useCalendarStatus();
  // Undefined when the answer lists no such provider, which is then treated like one that is not
  // available.
  const google = data?.find(({ provider }) => provider === 'google');
  let content: ReactNode;
  // Missing data has to be handled first: `google` is undefined then too, and loading would look
  // like a calendar that isn't set up. A connection with a problem counts as not connected, so
  // that it can be made again.
  if (!data) content = error ? <ErrorNotice error={error} /> : <SkeletonRows />;
  else if (!google?.available) {
    content = (
      <Notice kind="info">{translate('Google Calendar isn’t set up on this Halvo Varno yet.')}</Notice>
    );
  } else if (!google.connected || google.problem !== null) content = <Connect calendar={google} />;
  else {
    // Reached only with a connection that has no problem. The key gives each range an agenda of
    // its own, and the ids of the panel follow the chosen tab. The form is there only while its
    // tab is chosen.
    content = (
      <>
        <p className={text.muted}>{translate('Your calendar: {email}', { email: google.email ?? '' })}</p>
        <Tabs
          label={translate('Calendar')}
          tabs={[
            { value: 'today', label: translate('Today') },
            { value: 'tomorrow', label: translate('Tomorrow') },
            { value: 'week', label: translate('Next 7 days') },
            { value: 'new', label: translate('New event') },
          ]}
          value={tab}
          onChange={(next: CalendarTab) => setTab(next)}
        />
        <div role="tabpanel" id={`panel-${tab}`} aria-labelledby={`tab-${tab}`}>
          {tab === 'new' ? (
            <NewEventForm conversation={conversation} title={start.title} onDone={onClose} />
          ) : (
            <CalendarAgenda key={tab} range={tab} onNewEvent={() => setTab('new')} />
          )}
        </div>
      </>
    );
  }
  return (
    <Drawer open wide onClose={onClose} title={translate('Google Calendar')}>
      <div className={panel.column}>{content}</div>
    </Drawer>
  );
}

/**
 * Serves a first connection, where `problem` is null, and a broken one, where the reason stands
 * above the button.
 */
function Connect({ calendar: { problem } }: { calendar: CalendarConnection }) {
  // Pending until the action ends: in a browser that is when the page is being left, in the apps
  // when their person has answered elsewhere. The notice about waiting depends on it.
  const connecting = useConnectCalendar();
  return (
    <>
      {problem && <Notice kind="warn">{translateSaid(problem)}</Notice>}
      <p>
        {translate(
          'Connect your own Google Calendar to see your day here and make events with your team. Only you can use your calendar; nobody else in the vavado can see it.',
        )}
      </p>
      <div>
        <Button autoFocus busy={connecting.isPending} onClick={() => connecting.mutate('google')}>
          {translate('Connect Google Calendar')}
        </Button>
      </div>
      <BrowserWaitNotice waiting={connecting.isPending} />
    </>
  );
}
