/*
 * Gathers answers to a draft's questions and free words in a drawer, joins them into one
 * instruction and sends it to have the setup rewritten. What is typed goes into an unsent form
 * kept per setup id, and the mutation carries along the form object it was sent from. On success
 * the drawer closes, and the stored text is cleared unless it has changed since. On failure the
 * drawer stays open with the text and the error.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { improveSetup } from './queries.ts';
import style from './setup.module.css';

type Wishes = { answers: Readonly<Record<string, string>>; words: string };
const NOTHING: Wishes = { answers: {}, words: '' };
/**
 * Lengths count UTF-16 units. The fields together can hold more than `most`: two answers of 400
 * and 800 in the last field make 1600 before the questions are added, so `send` cuts the whole to
 * 1500.
 */
const LIMITS = { answer: 400, words: 800, least: 3, most: 1500 };

type SetupChangeSheetProps = {
  open: boolean;
  id: string;
  /** Of a draft. */
  questions: readonly string[];
  onClose: () => void;
};

/** Somebody answers Halvo Qimo's questions, or says what else should be different. */
export function SetupChangeSheet({ open, id, questions, onClose }: SetupChangeSheetProps) {
  const formId = useId();
  const { form, change, clear, store } = useUnsentForm(`qimo-setup-change.${id}`, NOTHING);
  const { answers, words } = form;
  const [isTooShort, setTooShort] = useState(false);
  const improving = useMutation({
    mutationFn: ({ instruction }: { instruction: string; from: Wishes }) => improveSetup(id, instruction),
    onSuccess: (_, { from }) => {
      // What was written on meanwhile is there for the next time.
      if (store.get() === from) clear();
      onClose();
    },
  });
  // Writing takes the too-short message away; the next send checks again.
  const edit = (next: Partial<Wishes>) => {
    setTooShort(false);
    change(next);
  };
  // Puts each answered question and its answer on one line, then adds the free words. Answers are
  // looked up by the question's text, so one kept for a question that is no longer asked is not
  // sent. With “Which bank?” answered “ Ours ” and the words “Be brief”, the instruction is “Which
  // bank? Ours”, a line break and “Be brief”.
  const send = () => {
    const lines = questions.flatMap((question) => {
      const answer = answers[question]?.trim();
      return answer ? `${question} ${answer}` : [];
    });
    const instruction = [...lines, words.trim()].filter(Boolean).join('\n');
    if (instruction.length < LIMITS.least) setTooShort(true);
    else if (!improving.isPending) {
      // The cut can split a surrogate pair, and toWellFormed turns the half left over into U+FFFD.
      // `from` has to be the very object on screen, as success compares it by reference.
      improving.mutate({ instruction: instruction.slice(0, LIMITS.most).toWellFormed(), from: form });
    }
  };
  const hasQuestions = questions.length > 0;
  return (
    <Drawer
      open={open}
      onClose={onClose}
      title={translate('Change this setup')}
      footer={
        <Button type="submit" form={formId} size="lg" block busy={improving.isPending}>
          {translate('Rewrite the setup')}
        </Button>
      }
    >
      <form
        id={formId}
        className={style.form}
        onSubmit={(event) => {
          event.preventDefault();
          send();
        }}
      >
        <p>{translate('Answer what you can, or say what to change. Parts you left out stay out.')}</p>
        {questions.map((question) => (
          <VoiceTextField
            key={question}
            label={<span dir="auto">{question}</span>}
            optional
            rows={2}
            maxLength={LIMITS.answer}
            value={answers[question] ?? ''}
            onChange={(answer) => edit({ answers: { ...answers, [question]: answer } })}
          />
        ))}
        <VoiceTextField
          label={hasQuestions ? translate('Anything else to change?') : translate('What should change?')}
          optional={hasQuestions}
          rows={4}
          maxLength={LIMITS.words}
          placeholder={translate(
            'For example: billing emails come to a second mailbox, accounts@; receipts from our payment service need no answer.',
          )}
          error={isTooShort && translate('Answer a question, or say what should change, in a few words.')}
          value={words}
          onChange={(next) => edit({ words: next })}
        />
        <ErrorNotice error={improving.error} />
      </form>
    </Drawer>
  );
}
