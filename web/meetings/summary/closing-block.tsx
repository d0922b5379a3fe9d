/*
 * Carries a summary through its last steps: approving, posting to a channel or chat, and closing.
 * The summary's status, whether it is a sample, whether it is postable and whether the record is
 * posted decide which controls appear. With a place chosen beforehand, one press approves and then
 * posts; otherwise posting is a second step with its own picker. Results go up through onSummary
 * and onChanged, while the block keeps only the chosen place and what is unfolded.
 */
import { useMutation } from '@tanstack/react-query';
import { CircleCheck } from 'lucide-react';
import { useState } from 'react';
import type { MeetingLive, MeetingSummary, SummaryPlace } from '#shared/records/meetings.ts';
import { SummaryPlacePicker } from '#web/assistant/public/summary-place-picker.tsx';
import { Audience } from '#web/chat/public/audience.tsx';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { meetingsApi } from '../queries.ts';
import { recorderController } from '../recorder/controller.ts';
import { FixNameForm } from './fix-name-form.tsx';
import style from './summary.module.css';
import { numbersLeftWrong } from './summary-texts.ts';

type ClosingBlockProps = {
  record: MeetingLive & { summary: MeetingSummary };
  /** Something in the summary is being changed. */
  isChanging: boolean;
  /** What went wrong elsewhere on the screen, before and after approving and posting. */
  earlierError: unknown;
  /**
   * Comes last in the one error notice, so it shows only when the earlier error, approving and
   * posting have nothing to report.
   */
  laterError: unknown;
  onSummary: (summary: MeetingSummary) => void;
  onChanged: (record: MeetingLive) => void;
  /**
   * Called after approving and again after posting, so a press that does both calls it twice.
   */
  onDone: () => void;
  /**
   * Resolves to whether the name was corrected; the form stays open on false.
   */
  onFixName: (heard: string, right: string) => Promise<boolean>;
};

/** Approving, posting, and the way out. */
export function ClosingBlock(props: ClosingBlockProps) {
  const { record, isChanging, earlierError, laterError } = props;
  const { meeting, summary, posted } = record;
  // Read from the record on the first render only; a later change of record.place does not move
  // the choice. The title is left out, so the name to show is worked out by usePlaceName.
  const [place, setPlace] = useState<SummaryPlace | null>(
    record.place && { kind: record.place.kind, id: record.place.id },
  );
  // Whether the picker is unfolded before approving. After approval it is shown in any case while
  // the summary can be posted.
  const [isMoving, setMoving] = useState(false);
  const [isFixOpen, setFixOpen] = useState(false);
  // Never empty, even without a place; the buttons use it only when a place is chosen.
  const placeName = usePlaceName(record, place);

  const posting = useMutation({
    mutationFn: (to: SummaryPlace) => meetingsApi.post(meeting.id, to),
    onSuccess: (changed) => {
      // Fields in the answer win and the others keep their values from the record, so the caller
      // gets a whole record back.
      props.onChanged({ ...record, ...changed });
      props.onDone();
    },
  });
  // Approves the revision that is on screen. The place is not part of this call, because posting
  // is a request of its own.
  const approving = useMutation({
    mutationFn: () => meetingsApi.approve(meeting.id, summary.revision),
    onSuccess: (approved) => {
      props.onSummary(approved);
      props.onDone();
      // Reads `postable` from the answer, since `summary` here is still the one from before
      // approval. If this post fails, the approval stands and the error is shown in the notice.
      if (place && approved.postable) posting.mutate(place);
    },
  });
  const isApproved = summary.status === 'approved';
  // A sample gets an explanation in place of the approve button.
  const canApprove = !isApproved && !summary.engine.sample;
  // One element for two spots: above the approve button while moving, and above the post button
  // once approved. Only one of them is drawn at a time.
  const picker = (
    <SummaryPlacePicker
      label={translate('Post it in')}
      value={place}
      onChange={(chosen) => {
        setPlace(chosen);
        // Clearing the place folds the picker away. "Change where" needs a place too, so the
        // button then only approves, and the place is picked afterwards if the summary can be
        // posted.
        if (!chosen) setMoving(false);
      }}
    />
  );
  return (
    <>
      <ErrorNotice error={earlierError ?? approving.error ?? posting.error ?? laterError} />
      <div className={style.closing}>
        {!posted &&
          numbersLeftWrong(summary.numbers, summary.body).map(({ wrong, right }) => (
            <Notice key={`${wrong} ${right}`} kind="warn">
              {translate('The summary says {said}, but the number check says {answer}.', {
                said: wrong,
                answer: right,
              })}
            </Notice>
          ))}
        {canApprove && (
          <>
            {isMoving && picker}
            <Button
              size="lg"
              block
              busy={approving.isPending}
              disabled={isChanging}
              onClick={() => approving.mutate()}
            >
              {place ? translate('Approve and post in {place}', { place: placeName }) : translate('Approve')}
            </Button>
            <p className={text.small}>
              {place
                ? translate('Nothing is posted until you tap this.')
                : translate('Nothing is posted until you approve it and choose where.')}
            </p>
            <Readers place={place} />
          </>
        )}
        {!isApproved && !canApprove && (
          <p className={text.small}>
            {translate('A sample summary is never approved or posted: it is not a real one.')}
          </p>
        )}
        {isApproved && !posted && summary.postable && (
          <>
            {picker}
            <Readers place={place} />
            <Button
              size="lg"
              block
              busy={posting.isPending}
              disabled={!place}
              onClick={() => place && posting.mutate(place)}
            >
              {place ? translate('Post in {place}', { place: placeName }) : translate('Post the summary')}
            </Button>
          </>
        )}
        {isApproved && !posted && !summary.postable && (
          <p className={text.small}>
            {summary.engine.sample
              ? translate('A sample summary is never posted.')
              : translate('This summary cannot be posted.')}
          </p>
        )}
        {posted && (
          <p role="status" className={style.posted}>
            <CircleCheck />
            {postedWords(record)}
          </p>
        )}
        <div className={style.row}>
          {canApprove && place && !isMoving && (
            <Button size="sm" variant="ghost" disabled={approving.isPending} onClick={() => setMoving(true)}>
              {translate('Change where')}
            </Button>
          )}
          <Button size="sm" variant="ghost" aria-expanded={isFixOpen} onClick={() => setFixOpen(!isFixOpen)}>
            {translate('Fix a name')}
          </Button>
        </div>
        {isFixOpen && (
          <FixNameForm
            approved={isApproved}
            busy={isChanging}
            onClose={() => setFixOpen(false)}
            onFix={async (heard, right) => {
              // The form closes only after a correction that worked, so what was typed is still
              // there to try again after a failure.
              const isFixed = await props.onFixName(heard, right);
              if (isFixed) setFixOpen(false);
              return isFixed;
            }}
          />
        )}
        {posted ? (
          <Button size="lg" block onClick={recorderController.close}>
            {translate('Close')}
          </Button>
        ) : (
          <Button block variant="secondary" onClick={recorderController.close}>
            {isApproved ? translate('Close') : translate('Close (keeps the draft)')}
          </Button>
        )}
      </div>
    </>
  );
}

/**
 * Looks the place up by id among channels and direct chats. Gives undefined while the sidebar is
 * loading, when no place is chosen, and when the sidebar does not list it.
 */
function useConversation(place: SummaryPlace | null) {
  const { data: side } = useChatSidebar();
  return side && [...side.channels, ...side.direct].find(({ id }) => id === place?.id);
}

/** "#general", or the others in a chat. */
function usePlaceName({ place: known }: MeetingLive, place: SummaryPlace | null): string {
  // The hook runs before the early returns, as React requires. The record's own title comes first
  // because it needs no sidebar; then the sidebar's; a general word is the last resort.
  const conversation = useConversation(place);
  if (known && known.id === place?.id) return conversationTitle(known);
  if (conversation) return conversationTitle(conversation);
  return place?.kind === 'channel' ? translate('the channel') : translate('the chat');
}

/**
 * Goes by the place in the record, not by the one chosen in the picker.
 */
function postedWords({ place }: MeetingLive): string {
  if (!place) return translate('Posted.');
  return place.kind === 'channel'
    ? translate('Posted in #{title}.', { title: place.title })
    : translate('Posted in {title}.', { title: place.title });
}

/** Guests may read along there. */
function Readers({ place }: { place: SummaryPlace | null }) {
  // Without a conversation nothing is drawn, so the line appears once the sidebar has loaded and
  // lists the place.
  const conversation = useConversation(place);
  return (
    conversation && (
      <p className={text.small}>
        <Audience conversation={conversation} />
      </p>
    )
  );
}
