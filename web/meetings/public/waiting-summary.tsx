/*
 * Shows one unapproved summary with two ways on: opening its meeting, or hiding it from the day.
 * The parent owns the list, so it is told through `onLeave` and `onHide`, while this component
 * sends the request and shows the error when opening fails.
 */
import type { SibboDay } from '#shared/records/sibbo.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { meetingsApi } from '../queries.ts';
import { approveMeetingWords, clientNamesText } from '../times.ts';
import { openMeetingById } from './open-meeting.ts';

type WaitingSummaryProps = {
  meeting: SibboDay['meetings'][number];
  today: string;
  /** Takes it out of the day while `hiding` goes on. */
  onHide: (hiding: Promise<unknown>) => void;
  onLeave: () => void;
};

/** A summary that its host has not approved yet, as one thing of the day. */
export function WaitingSummary({ meeting, today, onHide, onLeave }: WaitingSummaryProps) {
  const { meetingId, at, clients } = meeting;
  const toast = useToast();
  const title = approveMeetingWords(at, today);
  const open = async () => {
    // The parent is left at once, before the meeting is read, so a failure can only be told by a
    // toast.
    onLeave();
    // `openMeetingById` answers false instead of throwing, whatever went wrong, so nothing needs
    // to be caught here.
    if (!(await openMeetingById(meetingId))) toast(translate('That meeting is no longer there.'), 'error');
  };
  const hiding = useAction(() => {
    const answer = meetingsApi.hideFromDay(meetingId);
    // The parent and `useAction` share one promise: the request is sent once, and the button stays
    // disabled until the same answer that the parent waits for.
    onHide(answer);
    return answer;
  });
  return (
    <>
      <div>
        <b>{title}</b>
        <small>
          {clients.length > 0
            ? translate('Mentions {clients}.', { clients: clientNamesText(clients) })
            : translate('Sibbo wrote it up. Nothing is posted until you approve it.')}
        </small>
        <p>
          <PlainButton
            className={`${text.link} ${text.small}`}
            disabled={hiding.isPending}
            onClick={() => hiding.mutate()}
          >
            {translate('Not now')}
          </PlainButton>
        </p>
      </div>
      <Button
        size="sm"
        variant="secondary"
        aria-label={translate('Open: {title}', { title })}
        onClick={() => void open()}
      >
        {translate('Open')}
      </Button>
    </>
  );
}
