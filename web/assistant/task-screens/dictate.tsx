import { useMutation } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import { DICTATE_TARGETS, type DictateTarget, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { useFocusBack } from '#web/foundation/ui/use-focus-back.ts';
import { translate } from '#web/foundation/words.ts';
import { knownTicketNumber } from '#web/tickets/public/ticket.ts';
import { AnswerView } from '../answer/answer-view.tsx';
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

type Written = { words: string; answer: SibboAnswer };

/** What somebody says in their own words becomes a reply, a note, a task or an e-mail. */
export function DictateScreen({ ticketId, onBack, onLeave, onRunning, onRecording }: TaskProps) {
  const writer = useMe().me.membership?.id ?? '';
  const said = unsentStore(`sibbo-dictate.${ticketId ?? ''}.${writer}`, { text: '' });
  const { text: typed } = useStore(said);
  const offered: readonly DictateTarget[] = ticketId
    ? DICTATE_TARGETS
    : DICTATE_TARGETS.filter((one) => one !== 'reply');
  const [chosen, setChosen] = useState<DictateTarget>('reply');
  const kind = offered.includes(chosen) ? chosen : (offered[0] ?? 'task');
  const [last, setLast] = useState<Written | null>(null);
  const [isMore, setMore] = useState(false);
  const box = useRef<HTMLTextAreaElement>(null);

  const writing = useMutation({
    mutationFn: (question: TaskQuestion & { words: string }) => askTask(question),
    onSuccess: (answer, { words }) => {
      setLast({ words, answer });
      setMore(false);
    },
  });
  const rewriting = useMutation({
    mutationFn: ({ id }: SibboAction) =>
      askTask({
        ask: 'dictate',
        words: translate('Make it shorter'),
        ticketId,
        dictate: kind,
        insteadOf: id,
      }),
    onSuccess: (answer, { id }) =>
      setLast(
        (old) =>
          old && {
            ...old,
            answer: {
              ...old.answer,
              missing: answer.missing,
              actions: old.answer.actions.flatMap((action) =>
                // Without new words the old ones stay.
                action.id === id && answer.actions.length > 0 ? answer.actions : action,
              ),
            },
          },
      ),
  });
  const isBusy = writing.isPending || rewriting.isPending;
  useTellRunning(isBusy, onRunning);
  const keepFocus = useFocusBack(isBusy);
  const writeUp = (words: string, isInstead: boolean, then?: () => void) => {
    const replaces = isInstead ? (last?.answer.actions.map(({ id }) => id) ?? []) : [];
    keepFocus();
    rewriting.reset();
    writing.mutate({ ask: 'dictate', words, ticketId, dictate: kind, replaces }, { onSuccess: then });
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
            const isAdded = isMore && last !== null;
            writeUp(isAdded ? `${last.words} ${fresh}` : fresh, isAdded, () =>
              // What was said meanwhile stays.
              said.set((now) => (now.text.trim() === fresh ? { text: '' } : now)),
            );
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
            onChange={(next) => said.set({ text: next })}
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
        <div inert={isBusy} className={style.written}>
          <div>
            <p className={text.muted}>{translate('You said:')}</p>
            <blockquote>
              <p dir="auto">{last.words}</p>
            </blockquote>
          </div>
          <p>{translate('Here it is, in your usual tone.')}</p>
          <AnswerView
            result={last.answer}
            latest
            busy={isBusy}
            onAsk={(asked) => asked.trim() && writeUp(`${last.words} ${asked.trim()}`, true)}
            onRewrite={(action) => {
              keepFocus();
              writing.reset();
              rewriting.mutate(action);
            }}
            onChanged={(changed) =>
              setLast(
                (old) =>
                  old && {
                    ...old,
                    answer: {
                      ...old.answer,
                      actions: old.answer.actions.map((one) => (one.id === changed.id ? changed : one)),
                    },
                  },
              )
            }
            onLeave={onLeave}
          />
          <Button
            size="sm"
            variant="secondary"
            disabled={isBusy}
            onClick={() => {
              setMore(true);
              requestAnimationFrame(() => box.current?.focus());
            }}
          >
            {translate('Say more')}
          </Button>
        </div>
      )}
    </TaskFrame>
  );
}
