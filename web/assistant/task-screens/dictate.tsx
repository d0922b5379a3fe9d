/*
 * Turns spoken or typed words into cards through askTask and keeps both the box and the last
 * answer in one device store. The screen draws from that store, not from the mutations' results,
 * so an answer that arrives after the person has left is there when they return. Two mutations
 * write to it: one puts a whole new answer in place, the other swaps a single card for its shorter
 * version. They share one busy flag, which keeps the form and the cards from asking while either
 * is underway.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import type { SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import { DICTATE_TARGETS, type DictateTarget, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate } from '#web/foundation/words.ts';
import { knownTicketNumber } from '#web/tickets/public/ticket.ts';
import { AnswerView } from '../answer/answer-view.tsx';
import { readAction } from '../queries.ts';
import { askTask, type TaskQuestion } from './asking.ts';
import type { TaskProps } from './task.ts';
import { TaskFrame, useTellRunning } from './task-frame.tsx';
import style from './task-screens.module.css';

const dictateKindLabel: Record<DictateTarget, Word> = {
  reply: wordKey('Reply'),
  crm_note: wordKey('CRM note'),
  task: wordKey('Task'),
  email: wordKey('New email'),
};

/**
 * The words are the ones that were sent, not what the box says now. Adding more later puts them in
 * front of the new words.
 */
type Written = { words: string; kind: DictateTarget; answer: SibboAnswer };
/** Of the last words, the device keeps the cards, too: whoever looks something up in between finds them again. */
type Said = { text: string; last: Written | null };

/** `typed`: what the box said, where the question comes from there. */
type Asked = TaskQuestion & { words: string; dictate: DictateTarget; typed: string | null };

/**
 * Cards that were carried out, undone or expired do not count, and neither does an answer without
 * cards.
 */
const isWaiting = (last: Written | null) =>
  last?.answer.actions.some(({ status }) => status === 'proposed') ?? false;

/** What somebody says in their own words becomes a reply, a note, a task or an e-mail. */
export function DictateScreen({ ticketId, onBack, onLeave, onRunning, onRecording }: TaskProps) {
  const writer = useMe().me.membership?.id ?? '';
  // The key holds both ticket and membership, so words for one ticket never turn up under another
  // or for another member.
  const said = unsentStore<Said>(`sibbo-dictate.${ticketId ?? ''}.${writer}`, { text: '', last: null });
  const { text: typed, last } = useStore(said);
  const offered: readonly DictateTarget[] = ticketId
    ? DICTATE_TARGETS
    : DICTATE_TARGETS.filter((one) => one !== 'reply');
  const [chosen, setChosen] = useState<DictateTarget>(last?.kind ?? 'reply');
  // The choice starts as 'reply', which is not offered without a ticket. The first offered kind
  // then stands in, without changing what was chosen.
  const kind = offered.includes(chosen) ? chosen : (offered[0] ?? 'task');
  const [isMore, setMore] = useState(false);
  const box = useRef<HTMLTextAreaElement>(null);
  const saidId = useId();
  const written = useRef<HTMLElement>(null);
  // Works on the store's value at the moment of the change, so an answer that arrives late does
  // not overwrite newer cards. One card may become several, as flatMap takes a single card or a
  // list.
  const changeActions = (change: (action: SibboAction) => SibboAction | readonly SibboAction[]) =>
    said.set((now) => {
      if (!now.last) return now;
      const actions = now.last.answer.actions.flatMap(change);
      return { ...now, last: { ...now.last, answer: { ...now.last.answer, actions } } };
    });
  const take = (changed: SibboAction) =>
    changeActions((action) => (action.id === changed.id ? changed : action));
  const comeBack = useEffectEvent(() => {
    // They may have been pressed elsewhere since.
    for (const action of last?.answer.actions ?? []) {
      // A refused read marks the card as expired. After any other failure, such as a lost
      // connection, the card stays as it was.
      readAction(action.id).then(take, (error) => {
        if (wasRefused(error)) take({ ...action, status: 'expired' });
      });
    }
  });
  // On leaving, the last answer is dropped unless one of its cards still waits to be pressed. The
  // text in the box stays either way.
  useEffect(() => {
    comeBack();
    return () => said.set((now) => (isWaiting(now.last) ? now : { ...now, last: null }));
  }, [said]);

  // The box is emptied only if it still says what was sent. With 'call Max' sent, a box saying
  // 'call Max ' is cleared, while 'call Max and Eva' stays. A question that did not come from the
  // box has null here, which equals no text, so the box is left alone.
  const writing = useMutation({
    mutationFn: (question: Asked) => askTask(writer, question),
    // Also when the person has left the screen.
    onSuccess: (answer, { words, dictate, typed: used }) => {
      // What was said meanwhile stays, and so do words that nothing came of.
      said.set(({ text: now }) => ({
        text: answer.actions.length > 0 && now.trim() === used ? '' : now,
        last: { words, kind: dictate, answer },
      }));
      setMore(false);
    },
  });
  // Sends just the instruction and the card's id, not the dictated words.
  const rewriting = useMutation({
    mutationFn: ({ id }: SibboAction) =>
      askTask(writer, {
        ask: 'dictate',
        words: translate('Make it shorter'),
        ticketId,
        dictate: kind,
        insteadOf: id,
      }),
    onSuccess: (answer, { id }) => {
      // Without new words the old ones stay.
      changeActions((action) => (action.id === id && answer.actions.length > 0 ? answer.actions : action));
      // What is missing comes from the new answer even when it brought no card, so the person sees
      // why the old words are still there. The rest of the old answer stays.
      said.set(({ last: now, ...more }) => ({
        ...more,
        last: now && { ...now, answer: { ...now.answer, missing: answer.missing } },
      }));
    },
  });
  const isBusy = writing.isPending || rewriting.isPending;
  useTellRunning(isBusy, onRunning);
  // Brings the focus to the answer once it is written, but leaves it alone if the person has moved
  // on to something that still works. A rewrite does not get here, because it resets the writing
  // mutation first and so isSuccess is false.
  useEffect(() => {
    if (isBusy || !writing.isSuccess) return;
    // The button that was pressed is off now, or gone.
    if (!isFocusLost() && !document.activeElement?.matches('[aria-disabled="true"]')) return;
    written.current?.focus({ preventScroll: true });
  }, [isBusy, writing.isSuccess]);
  // With isInstead, the ids of the present cards go along as the ones to replace; otherwise the
  // question stands on its own. The reset clears an old rewriting error, which the notice would go
  // on showing.
  const writeUp = (words: string, isInstead: boolean, isTyped: boolean) => {
    const replaces = isInstead ? (last?.answer.actions.map(({ id }) => id) ?? []) : [];
    rewriting.reset();
    writing.mutate({
      ask: 'dictate',
      words,
      ticketId,
      dictate: kind,
      replaces,
      typed: isTyped ? fresh : null,
    });
  };
  const fresh = typed.trim();
  const number = ticketId && knownTicketNumber(ticketId);
  return (
    <TaskFrame
      title={translate('Dictate')}
      about={number && translate('ticket #{number}', { number })}
      onBack={onBack}
    >
      <div className={style.kinds}>
        <Tabs
          label={translate('What this becomes')}
          tabs={offered.map((value) => ({ value, label: translate(dictateKindLabel[value]) }))}
          value={kind}
          onChange={setChosen}
        />
      </div>
      <div role="tabpanel" id={`panel-${kind}`} aria-labelledby={`tab-${kind}`}>
        <form
          onSubmit={(event) => {
            event.preventDefault();
            if (isBusy || fresh === '') return;
            // After 'Say more', 'Call Max' and then 'on Monday' are sent as 'Call Max on Monday'
            // and replace the old cards. Without it, 'on Monday' is sent alone and replaces
            // nothing.
            const isAdded = isMore && last !== null;
            writeUp(isAdded ? `${last.words} ${fresh}` : fresh, isAdded, true);
          }}
        >
          <VoiceTextField
            ref={box}
            rows={4}
            dir="auto"
            maxLength={limits.words}
            label={translate('Say it your way')}
            hint={translate('Ramble. Sibbo writes it properly.')}
            value={typed}
            onChange={(next) => said.set((now) => ({ ...now, text: next }))}
            onRecording={onRecording}
            beside={
              <Button type="submit" size="sm" busy={isBusy} disabled={fresh === ''}>
                {translate('Write it')}
              </Button>
            }
          />
        </form>
      </div>
      <ErrorNotice error={writing.error ?? rewriting.error} />
      {last && (
        <section
          ref={written}
          tabIndex={-1}
          aria-labelledby={saidId}
          inert={isBusy}
          className={style.written}
        >
          <div>
            <p id={saidId} className={text.muted}>
              {translate('You said:')}
            </p>
            <blockquote>
              <p dir="auto">{last.words}</p>
            </blockquote>
          </div>
          {last.answer.actions.length > 0 && <p>{translate('Here it is, in your usual tone.')}</p>}
          <AnswerView
            result={last.answer}
            latest
            busy={isBusy}
            onAsk={({ words }) => words.trim() && writeUp(`${last.words} ${words.trim()}`, true, false)}
            onRewrite={(action) => {
              writing.reset();
              rewriting.mutate(action);
            }}
            onChanged={take}
            onLeave={onLeave}
          />
          <Button
            size="sm"
            variant="secondary"
            disabled={isBusy}
            onClick={() => {
              // They go along by themselves.
              said.set((now) => (now.text.trim() === last.words ? { ...now, text: '' } : now));
              setMore(true);
              // Waits a frame, so that the box is focused after the press has been dealt with.
              requestAnimationFrame(() => box.current?.focus());
            }}
          >
            {translate('Say more')}
          </Button>
        </section>
      )}
    </TaskFrame>
  );
}
