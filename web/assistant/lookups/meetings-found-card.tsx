/*
 * Lists the first meetings that a search found and lets the person open the summary of those
 * marked as theirs. A lone meeting of theirs gets one wide button below the list; otherwise each
 * such row has its own small one. Opening closes the assistant first and reports a missing meeting
 * by toast.
 */
import { useState } from 'react';
import { atNoon, shortDayText } from '#web/foundation/format.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { ClientNames } from '#web/meetings/public/client-names.tsx';
import { openMeetingById } from '#web/meetings/public/open-meeting.ts';
import type { CardProps } from './card-props.ts';
import { LookupFrame, LookupRow, LookupRows, lookupRowsShown } from './frame.tsx';

/** The meetings in which something was found. Their host can open the summary. */
export function MeetingsFoundCard({ card: { meetings }, onLeave }: CardProps<'meetings.search'>) {
  const toast = useToast();
  // One flag for all buttons, so a second meeting can't be opened while the first is on its way.
  const [isOpening, setOpening] = useState(false);
  // Cut to the same number that LookupRows shows at first, so its “Show all” button does not
  // appear here. With seven meetings, five are listed.
  const rows = meetings?.slice(0, lookupRowsShown) ?? [];
  if (rows.length === 0) return null;
  const open = async (meetingId: string) => {
    setOpening(true);
    // The sheet goes, and with it this card: a toast is still there to tell.
    onLeave();
    // A false result means that the meeting could not be opened. By then onLeave has run, so an
    // error drawn inside the card would go unseen.
    if (!(await openMeetingById(meetingId))) toast(translate('That meeting is no longer there.'), 'error');
    setOpening(false);
  };
  // Needs both a single row and mine: one meeting of somebody else's is listed without a button.
  const only = rows.length === 1 && rows[0]?.mine ? rows[0] : undefined;
  return (
    <LookupFrame title={translate('Meetings found')}>
      <LookupRows rows={rows}>
        {({ meetingId, on, text: words, place, clients, mine }) => {
          const day = shortDayText(atNoon(on));
          return (
            <LookupRow
              key={meetingId}
              title={day}
              detail={
                <>
                  {[words, place && translate('Posted in {place}', { place })].filter(Boolean).join(' · ')}{' '}
                  <ClientNames names={clients} />
                </>
              }
            >
              {mine && !only && (
                <Button
                  size="sm"
                  variant="secondary"
                  aria-label={`${translate('Open')}: ${day}`}
                  disabled={isOpening}
                  onClick={() => void open(meetingId)}
                >
                  {translate('Open')}
                </Button>
              )}
            </LookupRow>
          );
        }}
      </LookupRows>
      {only && (
        <Button block variant="secondary" disabled={isOpening} onClick={() => void open(only.meetingId)}>
          {translate('Open the summary')}
        </Button>
      )}
    </LookupFrame>
  );
}
