/*
 * Draws the editor for what a visitor is asked before the chat: the modes for name and email, and
 * an ordered list of further questions. It keeps no copy of the questions. Each edit builds a new
 * array and passes it to `onChange`, and the result shows once the parent passes it back as
 * `questions`. The fields of one question report partial changes, which the list merges in at that
 * question's place. After a move, removal or addition, keyboard focus is set in the next animation
 * frame, because the new list has to be drawn first.
 */
import { ArrowDown, ArrowUp, Plus, Trash2 } from 'lucide-react';
import { useRef } from 'react';
import {
  ASK_MODES,
  type AskMode,
  LIVE_CHAT_LIMITS,
  PRE_CHAT_QUESTION_KINDS,
  type PreChatQuestionKind,
} from '#shared/vocabulary/live-chat.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { RadioChoices, Select, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './live-chat.module.css';
import { newPreChatQuestion, type PreChatQuestionForm, type QuestionProblems } from './questions.ts';

/**
 * Typed as a full `Record`, so a mode added to `AskMode` without a word here fails the type check.
 * The words are translated only on rendering.
 */
const askModeChoices: Record<AskMode, Word> = {
  required: wordKey('Required'),
  optional: wordKey('Optional'),
  off: wordKey('Not asked'),
};
/**
 * Holds only the words; the order in the select comes from `PRE_CHAT_QUESTION_KINDS`.
 */
const preChatQuestionKinds: Record<PreChatQuestionKind, Word> = {
  short: wordKey('Short answer'),
  long: wordKey('Long answer'),
  phone: wordKey('Phone number'),
  choice: wordKey('Pick one from a list'),
  checkbox: wordKey('Yes/no tick box'),
};

type PreChatQuestionsSectionProps = {
  askName: AskMode;
  askEmail: AskMode;
  questions: readonly PreChatQuestionForm[];
  /** Only what is to be shown. */
  problems: Record<string, QuestionProblems>;
  /**
   * Carries one of the two modes at a time, so the parent has to merge it and leave the other as
   * it was.
   */
  onAsk: (change: { askName: AskMode } | { askEmail: AskMode }) => void;
  /**
   * Gets the whole new list, also when a single field changed. The list passed in is not altered.
   */
  onChange: (questions: PreChatQuestionForm[]) => void;
};

/** What a visitor is asked before the first message. */
export function PreChatQuestionsSection({
  askName,
  askEmail,
  questions,
  problems,
  onAsk,
  onChange,
}: PreChatQuestionsSectionProps) {
  // Null while there are no questions, since the list is not drawn then; `focusOn` allows for
  // that.
  const list = useRef<HTMLOListElement>(null);
  const add = useRef<HTMLButtonElement>(null);
  const most = LIVE_CHAT_LIMITS.questions;
  /** Once the questions are as they will be. */
  const focusOn = (place: number, selector: string) =>
    requestAnimationFrame(() => {
      // `children` are the list items, so `place` is a question's index. If the selector finds
      // nothing in that question, its first select gets the focus; if there is no question at that
      // place, the button for adding one does. Focus is thus not lost when the control that was
      // pressed has gone or is disabled.
      const question = list.current?.children[place];
      const next = question?.querySelector<HTMLElement>(selector) ?? question?.querySelector('select');
      (next ?? add.current)?.focus();
    });
  // Takes the question out and puts it back one place on. With A, B, C, `move(2, -1)` leaves A, B
  // and inserts C at 1, giving A, C, B. The disabled buttons at both ends keep `from + by` inside
  // the list; a negative place would be counted from the end by `toSpliced`.
  function move(from: number, by: 1 | -1) {
    const moved = questions[from];
    if (!moved) return;
    const others = questions.toSpliced(from, 1);
    onChange(others.toSpliced(from + by, 0, moved));
    // Focus follows the moved question to the same arrow, so pressing again moves it further. At
    // the top or bottom that arrow is disabled, `:enabled` finds nothing, and focus goes to the
    // question's select.
    focusOn(from + by, by < 0 ? '[data-move="up"]:enabled' : '[data-move="down"]:enabled');
  }
  const modes = ASK_MODES.map((mode) => (
    <option key={mode} value={mode}>
      {translate(askModeChoices[mode])}
    </option>
  ));
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Before the chat')}</h2>
      <p>
        {translate('What the visitor is asked before the chat starts. They always write a first message.')}
      </p>
      <div className={panel.two}>
        <Select
          label={translate('Name')}
          value={askName}
          onChange={({ target }) => onAsk({ askName: target.value as AskMode })}
        >
          {modes}
        </Select>
        <Select
          label={translate('Email')}
          value={askEmail}
          onChange={({ target }) => onAsk({ askEmail: target.value as AskMode })}
        >
          {modes}
        </Select>
      </div>
      {questions.length > 0 && (
        <ol ref={list} className={style.questions}>
          {questions.map((question, place) => (
            <li key={question.id}>
              <fieldset aria-label={translate('Question {n}', { n: place + 1 })}>
                <header>
                  <h3>{translate('Question {n}', { n: place + 1 })}</h3>
                  <IconButton
                    size="sm"
                    data-move="up"
                    label={translate('Move up')}
                    icon={<ArrowUp />}
                    disabled={place === 0}
                    onClick={() => move(place, -1)}
                  />
                  <IconButton
                    size="sm"
                    data-move="down"
                    label={translate('Move down')}
                    icon={<ArrowDown />}
                    disabled={place === questions.length - 1}
                    onClick={() => move(place, 1)}
                  />
                  <IconButton
                    size="sm"
                    label={translate('Remove question')}
                    icon={<Trash2 />}
                    onClick={() => {
                      onChange(questions.toSpliced(place, 1));
                      // `questions` is still the old list here, so `length - 2` is the last place
                      // in the new one. Removing the last of three gives min(2, 1) = 1, the
                      // question before it. Removing the only one gives -1, which matches no
                      // question, so the add button gets the focus.
                      focusOn(Math.min(place, questions.length - 2), 'select');
                    }}
                  />
                </header>
                <QuestionFields
                  question={question}
                  problems={problems[question.id] ?? {}}
                  onChange={(change) => onChange(questions.with(place, { ...question, ...change }))}
                />
              </fieldset>
            </li>
          ))}
        </ol>
      )}
      <footer>
        <Button
          ref={add}
          variant="secondary"
          icon={<Plus />}
          disabled={questions.length >= most}
          onClick={() => {
            onChange([...questions, newPreChatQuestion()]);
            // The old length is the new question's place: with two questions before, the third is
            // at 2.
            focusOn(questions.length, 'select');
          }}
        >
          {translate('Add a question')}
        </Button>
        {questions.length >= most && (
          <span className={classes(text.small, text.muted)}>
            {translate('That is the most questions you can add ({n}).', { n: most })}
          </span>
        )}
      </footer>
    </section>
  );
}

type QuestionFieldsProps = {
  question: PreChatQuestionForm;
  problems: QuestionProblems;
  /**
   * Takes only the fields that changed; the caller spreads them over the question.
   */
  onChange: (change: Partial<PreChatQuestionForm>) => void;
};

/**
 * `kind` decides which fields are drawn, but a change of kind sends nothing except `kind`. Lines
 * typed for a choice therefore stay in the question while it is a short answer, and are back when
 * it becomes a choice again.
 */
function QuestionFields({ question, problems, onChange }: QuestionFieldsProps) {
  // `id` goes into the name of the radio group. With one name for all questions, the browser would
  // treat their buttons as a single group.
  const { id, kind, label, hint, required, choicesText, choiceStyle, link } = question;
  const { choicesLeast: min, choicesMost: max } = LIVE_CHAT_LIMITS;
  return (
    <>
      <div className={classes(panel.two, style.atTop)}>
        <Select
          label={translate('Kind')}
          value={kind}
          onChange={({ target }) => onChange({ kind: target.value as PreChatQuestionKind })}
        >
          {PRE_CHAT_QUESTION_KINDS.map((kind) => (
            <option key={kind} value={kind}>
              {translate(preChatQuestionKinds[kind])}
            </option>
          ))}
        </Select>
        <TextField
          label={translate('Question')}
          maxLength={LIVE_CHAT_LIMITS.questionLabel}
          error={problems.label}
          value={label}
          onChange={({ target }) => onChange({ label: target.value })}
        />
      </div>
      <TextField
        optional
        label={translate('Hint')}
        maxLength={LIVE_CHAT_LIMITS.questionHint}
        value={hint ?? ''}
        onChange={({ target }) => onChange({ hint: target.value })}
      />
      {kind === 'choice' && (
        <>
          <TextArea
            rows={4}
            label={translate('Choices, one per line')}
            hint={translate('From {min} to {max} choices.', { min, max })}
            error={problems.choices}
            value={choicesText}
            onChange={({ target }) => onChange({ choicesText: target.value })}
          />
          <RadioChoices
            legend={translate('Shown as')}
            name={`choice-style-${id}`}
            value={choiceStyle}
            onChange={(choiceStyle) => onChange({ choiceStyle })}
            options={[
              { value: 'buttons', label: translate('Buttons') },
              { value: 'dropdown', label: translate('Dropdown') },
            ]}
          />
        </>
      )}
      {kind === 'checkbox' && (
        <TextField
          optional
          type="url"
          label={translate('Link (https)')}
          hint={translate('For example your terms or privacy page. It is shown with the words.')}
          maxLength={LIVE_CHAT_LIMITS.questionLink}
          error={problems.link}
          value={link ?? ''}
          onChange={({ target }) => onChange({ link: target.value })}
        />
      )}
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={required}
          onChange={({ target }) => onChange({ required: target.checked })}
        />
        <span>{translate('Required')}</span>
      </label>
    </>
  );
}
