/** One help chat: what it shows, and what the person can do there. */
import { useCallback, useEffect, useEffectEvent, useReducer, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { HelpSession } from '#shared/records/help.ts';
import type { PersonChatMessage } from '#shared/records/live-chat.ts';
import { wordKey } from '#shared/words.ts';
import { SUPPORT_EMAIL } from '#web/foundation/build-settings.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { useSmallTouchScreen } from '#web/foundation/compose/small-touch-screen.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { useStore } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import { followPersonChat, sendPersonChat } from '#web/visitors/public/person-chat.ts';
import { helpErrorStatus, helpErrorText } from '../help-error.ts';
import type { HelpClient, HelpStart } from '../queries.ts';
import { givenBack, helpChatReducer, helpChatStart } from './help-chat-state.ts';

const ENDED = wordKey('That chat has ended.');

/**
 * What is typed, and the last thing that was sent without an answer: the same words go again under the same key, so that they
 * count once. `underway`: nobody has heard yet whether it arrived.
 */
type Unsent = { text: string; sent: { text: string; key: string; underway: boolean } | null };
const NOTHING: Unsent = { text: '', sent: null };

type Given = {
  api: HelpClient;
  owner: string;
  page: string;
  appName: string | undefined;
  onNews: (() => void) | undefined;
};

export function useHelpChat({ api, owner, page, appName, onNews }: Given) {
  const [state, dispatch] = useReducer(helpChatReducer, helpChatStart);
  const { screen, session, pending } = state;
  const [token, setToken] = useState<string | null>(null);
  const [told, setTold] = useState<PersonChatMessage[]>([]);
  /** What this page sent and no poll has brought yet. */
  const [own, setOwn] = useState<PersonChatMessage[]>([]);
  /** On its way to Halvo Support. */
  const [sending, setSending] = useState<string | null>(null);
  const [isHandingOver, setHandingOver] = useState(false);
  const unsent = unsentStore<Unsent>(`help.${owner}`, NOTHING);
  const { text } = useStore(unsent);
  const box = useRef<HTMLTextAreaElement>(null);
  const isSmall = useSmallTouchScreen();
  /** On a phone its keyboard would cover what there is to read and to press. */
  const goOnInBox = () => {
    if (!isSmall) box.current?.focus();
  };
  /** Counts the talks of this page: an answer to an earlier one says nothing in the next. */
  const talk = useRef(0);

  const begin = useCallback(
    (sessionId: string) => {
      setTold([]);
      setOwn([]);
      setToken(api.chatToken(sessionId));
    },
    [api],
  );

  /** The key for these words, which are on their way from now on. */
  function keyFor(words: string): string {
    const { sent } = unsent.get();
    const key = sent?.text === words ? sent.key : newClientKey();
    unsent.set((old) => ({ ...old, sent: { text: words, key, underway: true } }));
    return key;
  }
  const arrived = () => unsent.set((old) => ({ ...old, sent: null }));
  /** A starter was not typed: it stands above the text box again. */
  const giveBack = (words: string, isStarter = false) =>
    unsent.set(({ text: typed, sent }) => ({
      text: isStarter ? typed : givenBack(words, typed),
      sent: sent && { ...sent, underway: false },
    }));

  async function ask(words: string, isStarter = false): Promise<void> {
    if (!words || pending) return;
    const key = keyFor(words);
    const asked = talk.current;
    dispatch({ type: 'asking', text: words, key });
    try {
      const { question, answer } = await api.turn(words, key);
      if (asked !== talk.current) return;
      arrived();
      dispatch({ type: 'answered', question, answer });
    } catch (error) {
      if (asked !== talk.current) return;
      giveBack(words, isStarter);
      if (helpErrorStatus(error) === 404) dispatch({ type: 'ended', note: ENDED });
      else dispatch({ type: 'ask-failed', note: helpErrorText(error) });
    }
    goOnInBox();
  }

  async function write(words: string, chatToken: string): Promise<void> {
    const key = keyFor(words);
    const written = talk.current;
    setSending(words);
    try {
      const message = await sendPersonChat(chatToken, words, key);
      if (written !== talk.current) return;
      arrived();
      setOwn((others) => [...others, message]);
    } catch (error) {
      if (written !== talk.current) return;
      giveBack(words);
      if (helpErrorStatus(error) === 404) dispatch({ type: 'ended', note: ENDED });
      else dispatch({ type: 'ask-failed', note: helpErrorText(error) });
    }
    setSending(null);
    goOnInBox();
  }

  /** Something was on its way when its page went. It goes again, under the same key. */
  const goOn = useEffectEvent(({ id, state: holder }: HelpSession) => {
    const { sent } = unsent.get();
    if (!sent?.underway) return;
    const chatToken = holder === 'person' ? api.chatToken(id) : null;
    if (chatToken) void write(sent.text, chatToken);
    else if (holder === 'ai') void ask(sent.text);
    else giveBack(sent.text);
  });
  const tellNews = useEffectEvent(() => onNews?.());

  useEffect(() => {
    let isOpen = true;
    const open = async () => {
      const info = await api.info();
      if (!isOpen) return;
      dispatch({ type: 'info', info });
      if (!info.available) return;
      const found = await api.read();
      if (!isOpen || !found) return;
      begin(found.id);
      dispatch({ type: 'session', session: found });
      goOn(found);
    };
    open().catch(() => isOpen && dispatch({ type: 'unavailable' }));
    return () => {
      isOpen = false;
    };
  }, [api, begin]);

  useEffect(() => {
    if (screen !== 'person' || !token) return undefined;
    const leaving = new AbortController();
    let isFirst = true;
    void followPersonChat(token, {
      signal: leaving.signal,
      onMessages: (messages) => {
        setTold((known) => {
          const ids = new Set(known.map(({ id }) => id));
          return [...known, ...messages.filter(({ id }) => !ids.has(id))];
        });
        if (!isFirst && messages.some(({ from }) => from !== 'visitor')) tellNews();
        isFirst = false;
      },
      onGone: () => dispatch({ type: 'ended', note: ENDED }),
    });
    return () => leaving.abort();
  }, [screen, token]);

  const toldIds = new Set(told.map(({ id }) => id));
  return {
    state,
    box,
    token,
    /** In the order of the server. One's own newest ones stand below until it has told of them. */
    messages: [...told, ...own.filter(({ id }) => !toldIds.has(id))],
    sending,
    isHandingOver,
    text,
    type: (next: string) => unsent.set((old) => ({ ...old, text: next })),
    askStarter: (question: string) => void ask(question, true),
    /** What stands in the text box goes to whoever answers here. */
    send: () => {
      const words = text.trim();
      if (!words || pending || sending || (screen === 'person' && !token)) return;
      unsent.set((old) => ({ ...old, text: '' }));
      void (screen === 'person' && token ? write(words, token) : ask(words));
    },
    start: async (request: HelpStart) => {
      const started = await api.start({
        ...request,
        ...(page && { page }),
        ...(appName && { app: appName }),
      });
      flushSync(() => {
        begin(started.id);
        dispatch({ type: 'session', session: started });
      });
      goOnInBox();
    },
    tryAgain: async (turnId: string) => {
      if (state.retrying) return;
      const asked = talk.current;
      dispatch({ type: 'retrying', turnId });
      try {
        const answer = await api.didntWork(turnId);
        if (asked === talk.current) dispatch({ type: 'retried', answer });
      } catch (error) {
        if (asked === talk.current) dispatch({ type: 'retry-failed', note: helpErrorText(error) });
      }
      // The button that was pressed goes.
      goOnInBox();
    },
    askPerson: async () => {
      if (isHandingOver) return;
      const asked = talk.current;
      setHandingOver(true);
      try {
        const answer = await api.askPerson();
        if (asked === talk.current) {
          if (session) api.keepChatToken(session.id, answer.token);
          setToken(session && api.chatToken(session.id));
          dispatch({ type: 'handed-off', ticketNumber: answer.ticketNumber });
        }
      } catch (error) {
        const unreached = translate('Could not reach Halvo Support. Email {email}.', {
          email: SUPPORT_EMAIL,
        });
        if (asked === talk.current) dispatch({ type: 'ask-failed', note: helpErrorText(error, unreached) });
      }
      setHandingOver(false);
      goOnInBox();
    },
    startOver: async () => {
      talk.current += 1;
      // What was typed, and what nobody has answered yet, is there for the new one.
      const { sent } = unsent.get();
      if (sent?.underway) giveBack(sent.text);
      await api.end().catch(() => {});
      setTold([]);
      setOwn([]);
      setToken(null);
      setSending(null);
      arrived();
      dispatch({ type: 'restart' });
    },
  };
}

export type HelpChatting = ReturnType<typeof useHelpChat>;
