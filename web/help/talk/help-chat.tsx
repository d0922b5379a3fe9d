/*
 * Draws the help chat from the state that `useHelpChat` keeps: a header for visitors, the log of
 * what was said, and a dock with the text box while there is someone to write to. `screen` selects
 * the parts, from loading through consent and the assistant to Halvo Support or the end. What a
 * person does goes to functions of `chat`, and the changed state comes back down through the
 * props. `useLogPlace` then scrolls the log to what is new.
 */
import { X } from 'lucide-react';
import { type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { HelpTurn, TutorialList } from '#shared/records/help.ts';
import { HELP_TEXT_LIMIT } from '#shared/vocabulary/help.ts';
import type { Word } from '#shared/words.ts';
import { SUPPORT_EMAIL } from '#web/foundation/build-settings.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { ChatBox } from '#web/visitors/public/chat-box.tsx';
import { ChatBubble, ChatLog } from '#web/visitors/public/chat-log.tsx';
import { ArticleSheet } from '../material/article-sheet.tsx';
import { TutorialsCard } from '../material/tutorials-card.tsx';
import { type HelpClient, type HelpMode, helpClient } from '../queries.ts';
import { AssistantRow, HelpAvatar, SpeakerTag, Typing } from './assistant-row.tsx';
import { AssistantTurn } from './assistant-turn.tsx';
import style from './help-chat.module.css';
import { type HelpChatState, lastAssistantTurn, showsStarters } from './help-chat-state.ts';
import { HelpStartForm } from './help-start-form.tsx';
import { type HelpChatting, useHelpChat } from './use-help-chat.ts';

type HelpChatProps = {
  mode: HelpMode;
  api?: HelpClient;
  /** Whose words the device keeps: a person's membership, or a visitor's page. */
  owner: string;
  /** The article that is open. */
  slug: string | null;
  /**
   * Which article is open is kept by the parent; closing the sheet reports null, and `slug` has to
   * follow for it to disappear.
   */
  onArticle: (slug: string | null) => void;
  /** In the app: who asks, and from which app. */
  person?: { name: string; email: string };
  appName?: string;
  /** For visitors: the website's page that they came from. */
  page?: string;
  /** In the app: "Not now". */
  onLeave?: () => void;
  /** For visitors: the frame closes. */
  onClose?: (() => void) | undefined;
  /** Halvo Support has written something new. */
  onNews?: () => void;
};

/** The talk with the help assistant, and with Halvo Support once that has taken over. */
export function HelpChat({
  mode,
  api: given,
  owner,
  slug,
  onArticle,
  person,
  appName,
  page = '',
  onLeave,
  onClose,
  onNews,
}: HelpChatProps) {
  // Created once and kept for the life of the component. A new client on every render would start
  // the effect below again each time; the price is that a later change of `api` or `mode` does not
  // replace it.
  const [api] = useState(() => given ?? helpClient(mode));
  const chat = useHelpChat({ api, owner, page, appName, onNews });
  const { state } = chat;
  const { screen, info, session } = state;
  // `||` instead of `??`, so an empty name falls through as well. The fixed name stands in until
  // the information or a session has loaded.
  const name = info?.assistant.name || session?.assistant.name || 'Fenwa';
  // Stays undefined while loading and after a failure, and the header then has no button for
  // tutorials.
  const [tutorials, setTutorials] = useState<TutorialList>();
  const [showsTutorials, setShowsTutorials] = useState(false);
  useEffect(() => {
    // Without them the chat is there all the same.
    if (mode === 'web') api.videos().then(setTutorials, () => {});
  }, [api, mode]);

  return (
    <div className={style.chat}>
      {mode === 'web' && (
        <header className={style.header}>
          <HelpAvatar />
          <div>
            <h1 tabIndex={-1}>{translate('Help')}</h1>
            <p>{translate('{name}, Halvo’s AI assistant', { name })}</p>
          </div>
          {(tutorials?.series.length ?? 0) > 0 && (
            <Button
              variant="ghost"
              size="sm"
              aria-pressed={showsTutorials}
              onClick={() => setShowsTutorials(!showsTutorials)}
            >
              {showsTutorials ? translate('Back to chat') : translate('Watch tutorials')}
            </Button>
          )}
          {onClose && <IconButton icon={<X />} label={translate('Close help')} onClick={onClose} />}
        </header>
      )}
      {showsTutorials && tutorials && (
        <div className={style.tutorials}>
          <TutorialsCard api={api} list={tutorials} />
        </div>
      )}
      {/* What somebody has begun to fill in there stays. */}
      <Log chat={chat} name={name} onArticle={onArticle} isHidden={showsTutorials}>
        {screen === 'consent' && info && (
          <HelpStartForm mode={mode} person={person} onLeave={onLeave} onStart={chat.start} />
        )}
      </Log>
      {!showsTutorials && (screen === 'ai' || screen === 'person') && <Dock chat={chat} name={name} />}
      {slug && <ArticleSheet slug={slug} api={api} onOpen={onArticle} onClose={() => onArticle(null)} />}
    </div>
  );
}

type PartProps = { chat: HelpChatting; name: string };

/**
 * Lays out the conversation from top to bottom: greeting, form or starters, turns, the question
 * under way, then Halvo Support or the end. The form comes in as `children`, so hiding the log
 * keeps it mounted with its contents.
 */
function Log({
  chat,
  name,
  onArticle,
  isHidden,
  children,
}: PartProps & Pick<HelpChatProps, 'onArticle'> & { isHidden: boolean; children: React.ReactNode }) {
  const { state, messages } = chat;
  const { screen, turns, pending, retrying, info } = state;
  // A message being sent counts as one already. With 2 messages and one on its way the count is 3,
  // and it is still 3 once that one has arrived, so its arrival alone does not scroll the log
  // again.
  const { log, onPicture } = useLogPlace(state, messages.length + (chat.sending ? 1 : 0));
  const isTalk = screen === 'ai' || screen === 'person' || screen === 'ended';
  // Starters are sent in their original wording, and translated for display. The match is by exact
  // text, so a question typed in just those words is translated, too.
  const asRead = (question: string) =>
    info?.starters.some(({ title }) => title === question) ? translateSaid(question) : question;
  // `load` events of pictures do not bubble, so the wrapper has to listen in the capture phase.
  return (
    <div ref={log} className={style.place} hidden={isHidden} onLoadCapture={onPicture}>
      <ChatLog aria-label={translate('Messages')} className={style.log}>
        {screen === 'loading' && <Loading label={translate('Loading…')} />}
        {screen === 'unavailable' && (
          <p>
            {translate("Help chat isn't available right now.")} {translate('Email')} <SupportAddress />.
          </p>
        )}
        {(screen === 'consent' || screen === 'ai' || screen === 'person') && (
          <AssistantRow name={name}>
            {translate("Hi, I'm {name}, Halvo's AI assistant. Ask me how to do anything in Halvo Varno.", {
              name,
            })}
          </AssistantRow>
        )}
        {children}
        {showsStarters(state) && (
          <ul aria-label={translate('Things to ask')} className={style.starters}>
            {info?.starters.map(({ title, shotId }) => (
              <li key={shotId}>
                <Button variant="secondary" size="sm" onClick={() => chat.askStarter(title)}>
                  {translateSaid(title)}
                </Button>
              </li>
            ))}
          </ul>
        )}
        {isTalk &&
          turns.map((turn) =>
            turn.role === 'person' ? (
              <ChatBubble key={turn.id} own>
                <Words text={asRead(turn.text)} />
              </ChatBubble>
            ) : (
              <AssistantTurn key={turn.id} {...{ turn, chat, name }} onArticle={onArticle} />
            ),
          )}
        {pending && (
          <>
            <ChatBubble own>
              <Words text={asRead(pending.text)} />
            </ChatBubble>
            <Typing name={name} label={translate('{name} is writing', { name })} />
          </>
        )}
        {retrying && <Typing name={name} label={translate('{name} is trying again', { name })} />}
        {screen === 'person' && <PersonChat chat={chat} />}
        {screen === 'ended' && (
          <>
            <p role="status">{translate((state.note ?? 'That chat has ended.') as Word)}</p>
            <div>
              <Button onClick={() => void chat.startOver()}>{translate('Start a new chat')}</Button>
            </div>
          </>
        )}
      </ChatLog>
    </div>
  );
}

/**
 * With `dir="auto"` the browser takes the direction from the text itself, so words in a
 * right-to-left script read properly whatever the language of the page.
 */
const Words = ({ text }: { text: string }) => (
  <span dir="auto" className={style.words}>
    {text}
  </span>
);

const SupportAddress = () => (
  <a className={text.link} href={`mailto:${SUPPORT_EMAIL}`}>
    {SUPPORT_EMAIL}
  </a>
);

/** Halvo Support has the conversation: that, and what was written since. */
function PersonChat({ chat }: { chat: HelpChatting }) {
  const { state, messages, sending, token } = chat;
  const { ticketNumber, info, turns } = state;
  // The person's latest question to the assistant, needed below to recognise its copy among the
  // messages.
  const asked = turns.findLast(({ role }: HelpTurn) => role === 'person')?.text;
  return (
    <>
      <p role="status" className={style.status}>
        {ticketNumber !== null && <b>#{ticketNumber} · </b>}
        {translate('Halvo Support has it. A person will reply here.')}
        {info?.open === false &&
          ` ${translate('Halvo Support is away at the moment; your message is saved and they will answer when they are back.')}`}
      </p>
      {!token && (
        <p>
          {translate('This browser no longer has the key to this chat. Start a new chat, or email')}{' '}
          <SupportAddress />.
        </p>
      )}
      {messages.map(({ id, from, text, files }, place) => {
        // `visitor` is whoever asks for help, in the app as well. Own messages without text and
        // files are left out, and so is the first one if it repeats the question above; the same
        // words sent later are shown.
        const isOwn = from === 'visitor';
        // The chat with Halvo Support begins with the question that stands above.
        if (isOwn && ((place === 0 && text === asked) || (!text && files.length === 0))) return null;
        return (
          <ChatBubble
            key={id}
            own={isOwn}
            who={
              !isOwn && (
                <>
                  {translate('Halvo Support')} <SpeakerTag kind={from === 'assistant' ? 'ai' : 'person'} />
                </>
              )
            }
          >
            {text && <Words text={text} />}
            {files.map((file) => (
              <span key={file.id} className={style.file}>
                {file.name}
              </span>
            ))}
          </ChatBubble>
        );
      })}
      {sending && (
        <ChatBubble own note={translate('Sending…')}>
          <Words text={sending} />
        </ChatBubble>
      )}
    </>
  );
}

/**
 * Serves the assistant and Halvo Support with one text box, so the same draft and the same `send`
 * apply to both.
 */
function Dock({ chat, name }: PartProps) {
  const { state, text: typed, type, send, sending, box, startOver } = chat;
  // Changes just the wording. The box is busy for either a pending question or a message being
  // sent.
  const isPerson = state.screen === 'person';
  return (
    <div className={style.dock}>
      {state.note && <Notice kind="error">{translate(state.note as Word)}</Notice>}
      <ChatBox
        ref={box}
        label={isPerson ? translate('Your message to Halvo Support') : translate('Ask {name}', { name })}
        placeholder={isPerson ? translate('Write to Halvo Support') : translate('Ask how to do something')}
        most={HELP_TEXT_LIMIT}
        value={typed}
        onChange={type}
        onSend={send}
        busy={state.pending !== null || sending !== null}
      />
      <button type="button" className={text.link} onClick={() => void startOver()}>
        {translate('Start a new chat')}
      </button>
    </div>
  );
}

/** Of an answer that is longer than the log, people read the beginning first. */
const ABOVE_ANSWER = 8;

/** Keeps the newest words in sight: of the last answer its first line, otherwise the end. */
function useLogPlace(state: HelpChatState, messageCount: number) {
  // Points to the wrapper; what scrolls is its first child, the log itself.
  const place = useRef<HTMLDivElement>(null);
  // Where the last automatic scroll came to rest, for telling later whether the person has moved
  // since.
  const left = useRef(0);
  const { screen, turns, pending, retrying } = state;
  // While a question or a retry runs, the typing dots stand at the bottom, and the end of the log
  // is what should be seen.
  const isQuiet = screen === 'ai' && !pending && !retrying;
  const last = turns.at(-1);
  // Comparing the objects works because both come from the same array. If a question of the person
  // is last there is no answer to aim at, and without turns both sides are undefined, which gives
  // no id either.
  const answer = isQuiet && last === lastAssistantTurn(turns) ? last?.id : undefined;
  const scroll = () => {
    const log = place.current?.firstElementChild;
    if (!log) return;
    const row = answer && log.querySelector(`[data-turn="${answer}"]`);
    // The distance from the log's upper edge to the row, less the gap. With the log at 100, the
    // row at 400 and `scrollTop` 200 it is 292, so the log moves to 492 and the row stands 8
    // pixels below the edge.
    const top = row ? row.getBoundingClientRect().top - log.getBoundingClientRect().top - ABOVE_ANSWER : 0;
    // The browser limits a value that is too large, so `scrollHeight` leads to the very end, and a
    // short last answer also stops there.
    log.scrollTop = row ? Math.max(0, log.scrollTop + top) : log.scrollHeight;
    // Read back instead of reusing the computed number, because the browser may have limited or
    // rounded it.
    left.current = log.scrollTop;
  };
  // oxlint-disable-next-line react/exhaustive-deps -- each of these brings something new to read
  useLayoutEffect(scroll, [turns, pending, retrying, screen, messageCount]);
  return {
    log: place,
    /** A picture has come, and moved what stands below it. Whoever has scrolled since reads somewhere else. */
    onPicture: ({ target }: SyntheticEvent) => {
      const log = place.current?.firstElementChild;
      // The tolerance absorbs fractions of a pixel: at rest on 492, a position of 491.5 still
      // follows the picture, while 480 means that the person has scrolled and is left alone.
      if (target instanceof HTMLImageElement && log && Math.abs(log.scrollTop - left.current) < 2) scroll();
    },
  };
}
