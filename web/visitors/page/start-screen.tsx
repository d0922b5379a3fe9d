/*
 * Greets the visitor, asks for the details the organization wants, and takes the first message,
 * typed or picked from the quick starts. Text, details and a refusal live in the chat's store; the
 * screen itself only remembers whether missing fields are to be marked. A message goes to
 * `chat.say` once the required fields are filled. Until then it waits in the box, while the first
 * missing field gets the focus.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { VisitorPage } from '#shared/records/live-chat.ts';
import type { PreChatQuestion } from '#shared/rules/live-chat.ts';
import { LIVE_CHAT_LIMITS } from '#shared/vocabulary/live-chat.ts';
import { useStore } from '#web/foundation/store.ts';
import { RadioChoices, Select, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { ChatBox } from '../public/chat-box.tsx';
import { Greeting } from './greeting.tsx';
import type { Details, VisitorChatActions } from './visitor-chat.ts';
import style from './visitor-page.module.css';

type StartScreenProps = {
  page: VisitorPage;
  chat: Pick<VisitorChatActions, 'store' | 'prepare' | 'write' | 'fillIn' | 'say'>;
  /** The visitor was at work here already: what they pressed has gone. */
  takesFocus?: boolean;
};

/** The team's first words, what it wants to know, and the visitor's first message. */
export function StartScreen({ page, chat, takesFocus = false }: StartScreenProps) {
  const { text, details, refused } = useStore(chat.store);
  const [isChecked, setChecked] = useState(false);
  const fields = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLTextAreaElement>(null);
  const { name, design, questions } = page;
  // Worked out at every rendering, so the mark on a field goes as soon as it is filled.
  const missing = missingIn(page, details);
  // A refusal that names this path comes before the screen's own check. Paths are `name`, `email`
  // or `answers.` followed by the question's id, and they have to read the same here, in missingIn
  // and in isShown.
  const problem = (path: string) =>
    refused?.path === path
      ? refused.message
      : isChecked && missing.includes(path)
        ? translate('Fill this in first.')
        : undefined;
  // Finds the first marked field in the order of the page. A checkbox and a row of buttons carry
  // the mark on the element around them, so there the first input inside is taken.
  const findMissing = () =>
    fields.current?.querySelector<HTMLElement>('[aria-invalid], [data-missing] input');
  // Being an effect event, it reads current values without being a dependency, so the effect runs
  // only on mounting and a later refusal does not pull the focus away. A visitor who has done
  // nothing here yet keeps the focus where it is; otherwise it goes to the first marked field, or
  // to the box if there is none.
  const goOn = useEffectEvent(() => {
    if (refused || takesFocus) (findMissing() ?? box.current)?.focus();
  });
  useEffect(() => goOn(), []);
  function say(words: string) {
    if (missing.length === 0) {
      chat.say(words);
      return;
    }
    // A quick start is not in the box yet. Writing it there keeps it, ready to be sent once the
    // fields are filled.
    chat.write(words);
    setChecked(true);
    // Once it is marked.
    requestAnimationFrame(() => findMissing()?.focus());
  }
  const { quickStarts } = design.window;
  // Focus events bubble in React, so the handlers on the two outer elements hear the fields inside
  // them. `chat.prepare` is therefore called at each change of focus and has to bear being called
  // again.
  return (
    <>
      <div className={style.start} onFocus={chat.prepare}>
        <Greeting page={page} />
        {quickStarts.length > 0 && (
          <div className={style.chips}>
            {quickStarts.map((words) => (
              <button key={words} type="button" dir="auto" onClick={() => say(words)}>
                {words}
              </button>
            ))}
          </div>
        )}
        <div ref={fields} className={style.details}>
          {page.askName !== 'off' && (
            <TextField
              label={translate('Name')}
              optional={page.askName === 'optional'}
              autoComplete="name"
              maxLength={80}
              error={problem('name')}
              value={details.name}
              onChange={({ target }) => chat.fillIn({ name: target.value })}
            />
          )}
          {page.askEmail !== 'off' && (
            <TextField
              type="email"
              label={translate('Email')}
              optional={page.askEmail === 'optional'}
              autoComplete="email"
              maxLength={254}
              error={problem('email')}
              value={details.email}
              onChange={({ target }) => chat.fillIn({ email: target.value })}
            />
          )}
          {questions.map((question) => (
            <Question
              key={question.id}
              question={question}
              problem={problem(`answers.${question.id}`)}
              value={details.answers[question.id]}
              onChange={(value) => chat.fillIn({ answers: { ...details.answers, [question.id]: value } })}
            />
          ))}
        </div>
      </div>
      <div className={style.dock} onFocus={chat.prepare}>
        {refused && !isShown(page, refused.path) && (
          <p role="alert" className={style.error}>
            {refused.message}
          </p>
        )}
        <ChatBox
          ref={box}
          label={translate('Your message to {name}', { name })}
          placeholder={translate('Write a message|visitor')}
          most={LIVE_CHAT_LIMITS.visitorMessage}
          value={text}
          onChange={chat.write}
          onSend={() => say(text)}
        />
      </div>
    </>
  );
}

/**
 * Returns the paths of required fields without an answer, in the order in which they stand on the
 * page. A name of two spaces and an unticked required question `q1` give `name` and `answers.q1`.
 * Fields that are optional or off are not reported.
 */
function missingIn({ askName, askEmail, questions }: VisitorPage, details: Details): string[] {
  // Text has to hold more than spaces. Anything else counts only when it is true, so an unticked
  // box and a question not touched yet are both empty.
  const isEmpty = (value: string | boolean | undefined) =>
    typeof value === 'string' ? value.trim() === '' : value !== true;
  return [
    ...(askName === 'required' && isEmpty(details.name) ? ['name'] : []),
    ...(askEmail === 'required' && isEmpty(details.email) ? ['email'] : []),
    ...questions.flatMap(({ id, required }) =>
      required && isEmpty(details.answers[id]) ? [`answers.${id}`] : [],
    ),
  ];
}

/** Whether the page has that field: the organization may have changed its questions meanwhile. */
const isShown = ({ questions }: VisitorPage, path: string): boolean =>
  ['name', 'email', ...questions.map(({ id }) => `answers.${id}`)].includes(path);

/** The preview shows links while they are being typed, and the address of half a link breaks the page. */
const placeOf = (link: string): string => /^https:\/\/([^/?#]+)/i.exec(link)?.[1] ?? link;

/**
 * The value is a boolean for a checkbox, a string for the other kinds, and undefined until the
 * visitor has answered.
 */
type QuestionProps = {
  question: PreChatQuestion;
  problem: string | undefined;
  value: string | boolean | undefined;
  onChange: (value: string | boolean) => void;
};

/**
 * Chooses the field by the kind of question; a kind not named here gets a single line of text. The
 * checkbox and the row of buttons draw their own hint and error, while the other fields receive
 * them through `shared`.
 */
function Question({ question, problem: error, value, onChange }: QuestionProps) {
  const { id, kind, label, required, choices, choiceStyle, link } = question;
  const hint = question.hint ?? undefined;
  // A boolean left over from a question that used to be a checkbox shows as an empty field.
  const text = typeof value === 'string' ? value : '';
  const shared = { label, hint, error, optional: !required };
  const change = ({ target }: { target: { value: string } }) => onChange(target.value);
  if (kind === 'checkbox') {
    // With undefined React leaves the attribute out. False would be written as text, and
    // findMissing would take the field for a marked one.
    return (
      <div data-missing={error ? true : undefined}>
        <label className={style.tick}>
          <input
            type="checkbox"
            checked={value === true}
            onChange={({ target }) => onChange(target.checked)}
          />
          <span>
            {label}
            {link && (
              <>
                {' '}
                <a href={link} target="_blank" rel="noopener noreferrer" className={style.link}>
                  {placeOf(link)}
                </a>
              </>
            )}
            {hint && <small>{hint}</small>}
          </span>
        </label>
        {error && <p className={style.error}>{error}</p>}
      </div>
    );
  }
  if (kind === 'choice' && choiceStyle === 'buttons') {
    // The question's id names the group, so that buttons of different questions do not switch each
    // other off.
    return (
      <div data-missing={error ? true : undefined}>
        <RadioChoices
          legend={label}
          name={id}
          value={text}
          onChange={onChange}
          options={choices.map((choice) => ({ value: choice, label: choice }))}
        />
        {hint && <p className={style.hint}>{hint}</p>}
        {error && <p className={style.error}>{error}</p>}
      </div>
    );
  }
  if (kind === 'choice') {
    // The empty option matches an unanswered question and lets the visitor withdraw a choice: its
    // value is the empty string, which missingIn counts as missing.
    return (
      <Select {...shared} value={text} onChange={change}>
        <option value="">{translate('Choose…|visitor')}</option>
        {choices.map((choice) => (
          <option key={choice}>{choice}</option>
        ))}
      </Select>
    );
  }
  if (kind === 'long') {
    return <TextArea {...shared} rows={3} maxLength={1000} value={text} onChange={change} />;
  }
  // For the other kinds this is false, and spreading false adds no props.
  const phone = kind === 'phone' && ({ type: 'tel', autoComplete: 'tel' } as const);
  return <TextField {...shared} {...phone} maxLength={1000} value={text} onChange={change} />;
}
