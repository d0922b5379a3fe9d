/*
 * Asks Sibbo for a plan as soon as the screen opens, then lets the person press its cards or ask
 * for another plan in their own words. The screen owns the plan: changed cards come back through
 * take, and every new answer replaces the plan as a whole. Tickets that the person took out are
 * collected along the way and sent with the next question. PlanView sets the plan against the
 * ticket counts to tell how many tickets would still need somebody.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useTicketCounts } from '#web/foundation/queries.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { BulkTicketPlan, ticketsIn } from '../actions/bulk-ticket-plan.tsx';
import { untickedOn } from '../actions/unticked.ts';
import type { OnChanged } from '../actions/use-actions.tsx';
import { actionFailureText } from '../actions/words.ts';
import { Said, SampleBadge } from '../answer/answer-words.tsx';
import { refreshTicketCounts } from '../queries.ts';
import { askTask, type TaskQuestion } from './asking.ts';
import { leftOutBy, ticketsPlaced } from './plan.ts';
import type { TaskProps } from './task.ts';
import { TaskFrame, useTellRunning } from './task-frame.tsx';
import style from './task-screens.module.css';

type Plan = {
  /** Another plan has another number, and begins with a card of its own. */
  number: number;
  /**
   * Stays as it came and supplies the text, the sample badge and what is missing. Changes to cards
   * go into actions alone.
   */
  answer: SibboAnswer;
  /** As they stand now. */
  actions: readonly SibboAction[];
  /**
   * Ids of tickets, both those sent with the question and those taken out of this plan's cards
   * since.
   */
  leftOut: readonly string[];
  /** When a card was last carried out or taken back. */
  pressedAt: number;
};

/** Who gets each new ticket, as a plan that the person changes in their own words. */
export function SortTicketsScreen({ onBack, onLeave, onRunning, onRecording }: TaskProps) {
  const asker = useMe().me.membership?.id ?? '';
  const [plan, setPlan] = useState<Plan | null>(null);
  // The new plan takes over the leftOut of its own question, so tickets taken out earlier are not
  // forgotten in the round after. Its pressedAt of 0 means that any loaded count is new enough.
  const asking = useMutation({
    mutationFn: (question: TaskQuestion) => askTask(asker, question),
    onSuccess: (answer, { leftOut = [] }) =>
      setPlan((old) => ({
        number: (old?.number ?? 0) + 1,
        answer,
        actions: answer.actions,
        leftOut,
        pressedAt: 0,
      })),
  });
  const { isPending } = asking;
  useTellRunning(isPending, onRunning);
  // Keeps the first question from being asked twice when React runs the effect again, as its
  // strict mode does in development.
  const hasAsked = useRef(false);
  const begin = useEffectEvent(() => asking.mutate({ ask: 'sort' }));
  useEffect(() => {
    if (!hasAsked.current) begin();
    hasAsked.current = true;
  }, []);

  // Puts a changed card in its place and notes which tickets it lost. If a proposed card had t1
  // and t2 and comes back with t1, then t2 joins leftOut; if it comes back expired, both do. The
  // comparison needs the card as it was, so it reads old.actions and not the replaced list.
  const take: OnChanged = (changed) => {
    const isPressed = changed.status === 'done' || changed.status === 'undone';
    if (isPressed) void refreshTicketCounts();
    setPlan(
      (old) =>
        old && {
          ...old,
          actions: old.actions.map((action) => (action.id === changed.id ? changed : action)),
          leftOut: [...old.leftOut, ...old.actions.flatMap((action) => leftOutBy(action, changed))],
          pressedAt: isPressed ? Date.now() : old.pressedAt,
        },
    );
  };
  return (
    <TaskFrame title={translate('Sort new tickets')} onBack={onBack}>
      {isPending && !plan && <Loading label={translate('Sibbo is reading your new tickets…')} />}
      <ErrorNotice error={asking.error} />
      {plan && <PlanView key={plan.number} {...{ plan, isPending, onLeave }} onChanged={take} />}
      <ChangeForm
        busy={isPending}
        onRecording={onRecording}
        onAsk={(words, then) =>
          asking.mutate(
            {
              ask: 'sort',
              words,
              replaces: plan?.actions.map(({ id }) => id) ?? [],
              leftOut: plan ? leftOutOf(plan).slice(-limits.leftOut) : [],
            },
            { onSuccess: then },
          )
        }
      />
    </TaskFrame>
  );
}

/**
 * Adds the tickets unticked on cards that are still proposed; ticks on cards already pressed no
 * longer matter. They come last, and the question keeps the end of the list, so the oldest ids
 * drop out when there are too many.
 */
const leftOutOf = ({ leftOut, actions }: Plan): string[] => [
  ...leftOut,
  ...actions.flatMap(({ id, status }) => (status === 'proposed' ? [...untickedOn(id).get()] : [])),
];

type PlanViewProps = { plan: Plan; isPending: boolean; onChanged: OnChanged; onLeave: () => void };

/**
 * The plan's number is its key, so each new plan mounts it afresh and the number left starts from
 * the current count.
 */
function PlanView({ plan, isPending, onChanged, onLeave }: PlanViewProps) {
  const { answer, actions, pressedAt } = plan;
  const { data: counts, dataUpdatedAt } = useTicketCounts();
  const changes = actions.filter((action) => action.kind === 'ticket.update');
  const wanted = changes.filter(({ status }) => status !== 'expired');
  const waiting = ticketsIn(changes.filter(({ status }) => status === 'proposed'));
  // With 10 unassigned tickets and 4 placed by the proposed cards, 6 are left. It never goes below
  // 0, even if the count is smaller than what the plan places. Undefined until the counts are
  // loaded.
  const counted = counts && Math.max(0, counts.unassigned - ticketsPlaced(changes));
  // Pressing the cards in that example ends their being proposed, so counted jumps from 6 to 10
  // until the refreshed count says 6. Holding the old value until the data is as new as the press
  // hides that jump.
  const [left, setLeft] = useState(counted);
  // Just after a press, the count still has the tickets that were given out.
  if (left !== counted && dataUpdatedAt >= pressedAt) setLeft(counted);
  return (
    <>
      {answer.answer.sample && <SampleBadge />}
      {answer.answer.text && <Said>{answer.answer.text}</Said>}
      {answer.missing.map((code) => (
        <Notice key={code} kind="info">
          {actionFailureText(code)}
        </Notice>
      ))}
      {/* It takes the place of the line above the plan, so that nothing moves. */}
      {isPending && <Loading label={translate('Sibbo is reading your new tickets…')} />}
      {!isPending && waiting > 0 && (
        <p>
          {waiting === 1
            ? translate('1 new since last night. Change it, or tap Do it.')
            : translate('{n} new since last night. Change any line, then tap Do all.', { n: waiting })}
        </p>
      )}
      {wanted.length > 0 ? (
        <div inert={isPending} className={style.plan}>
          {/* Who sees it stands below. */}
          <BulkTicketPlan actions={changes} {...{ onChanged, onLeave }} lock={false} />
          {left !== undefined && left > 0 && (
            <p>
              {left === 1
                ? translate('One more still needs a person.')
                : translate('{n} more still need a person.', { n: left })}
            </p>
          )}
          <p className={`${text.small} ${text.muted}`}>
            {translate(
              'Only tickets you can see. People get their usual notice when a ticket is given to them.',
            )}
          </p>
        </div>
      ) : (
        !isPending && left !== undefined && <p>{nothingSorted(left)}</p>
      )}
    </>
  );
}

/**
 * Used when no card is left to show, so it speaks of the count alone and points to the form below.
 */
function nothingSorted(left: number): string {
  if (left === 0) return translate('No new tickets to sort. All clear!');
  return left === 1
    ? translate('One new ticket still needs a person. Tell Sibbo who should get it below.')
    : translate('{n} new tickets still need a person. Tell Sibbo who should get them below.', { n: left });
}

type ChangeFormProps = {
  busy: boolean;
  /**
   * Calls then once the answer has come, not after a failure, so the words are still in the box
   * for another try.
   */
  onAsk: (words: string, then: () => void) => void;
  onRecording: (isRecording: boolean) => void;
};

function ChangeForm({ busy, onAsk, onRecording }: ChangeFormProps) {
  const written = unsentStore(`sibbo-plan.${useMe().me.membership?.id ?? ''}`, { text: '' });
  const { text: typed } = useStore(written);
  const words = typed.trim();
  // Shared by the button and the Enter key. The key does not pass through the button, so being
  // busy or having no words must be checked here.
  const send = () => {
    if (busy || words === '') return;
    // What was typed meanwhile stays.
    onAsk(words, () => written.set((now) => (now.text.trim() === words ? { text: '' } : now)));
  };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        send();
      }}
    >
      <VoiceTextField
        rows={2}
        dir="auto"
        maxLength={limits.words}
        label={translate('Change the plan')}
        placeholder={translate('For example: give the billing tickets to Anna')}
        value={typed}
        onChange={(next) => written.set({ text: next })}
        onKeyDown={(event) => {
          // Shift+Enter still makes a new line. While an input method is composing, Enter picks
          // its suggestion and must not send half a sentence.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          send();
        }}
        onRecording={onRecording}
        beside={
          <Button type="submit" size="sm" busy={busy} disabled={words === ''}>
            {translate('Ask Sibbo')}
          </Button>
        }
      />
    </form>
  );
}
