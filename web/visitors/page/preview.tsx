/*
 * Draws the start or the chat screen from a design that the surrounding page posts, with the same
 * components that visitors get. It reports to its parent that it is ready, takes the designs that
 * come, and puts them into a sample store from which the screens read. Typed text and details are
 * kept in that store; the other actions do nothing.
 */
import { useEffect, useMemo, useState } from 'react';
import type { LiveChatPreviewMessage, PersonChatMessage } from '#shared/records/live-chat.ts';
import { createStore } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import { ChatScreen } from './chat-screen.tsx';
import { StartScreen } from './start-screen.tsx';
import type { Details, VisitorChat } from './visitor-chat.ts';
import { VisitorFrame } from './visitor-page.tsx';

/** The chat with what the settings page posts, unsaved as it is. Nothing is sent from here. */
export function Preview() {
  // Null until the first design comes, and until then neither screen is drawn.
  const [page, setPage] = useState<LiveChatPreviewMessage | null>(null);
  useEffect(() => {
    const take = ({ source, data }: MessageEvent<Partial<LiveChatPreviewMessage> | null>) => {
      // Only our own pages may hold this one.
      if (source === window.parent && data?.halvovarno === 'lc-preview' && data.design) {
        setPage(data as LiveChatPreviewMessage);
      }
    };
    // Listening starts before the parent hears that this page is ready; the other way round, a
    // quick answer could be missed.
    addEventListener('message', take);
    window.parent.postMessage({ halvovarno: 'lc-preview', action: 'ready' }, '*');
    return () => removeEventListener('message', take);
  }, []);
  // One chat for as long as the preview is mounted. The effect below replaces only `page` and
  // `messages`, so words typed to try it out survive a change of design.
  const chat = useMemo(() => sampleChat(), []);
  useEffect(
    () => chat.store.set((shown) => ({ ...shown, page, messages: page ? sampleMessages(page) : [] })),
    [page, chat],
  );
  return (
    <VisitorFrame page={page}>
      {page?.screen === 'start' && <StartScreen page={page} chat={chat} />}
      {page?.screen === 'chat' && <ChatScreen chat={chat} />}
    </VisitorFrame>
  );
}

function sampleChat() {
  const store = createStore<VisitorChat>({
    phase: 'start',
    page: null,
    messages: [],
    unsent: [],
    text: '',
    details: { name: '', email: '', answers: {} },
    refused: null,
  });
  const nothing = () => {};
  return {
    store,
    write: (text: string) => store.set((chat) => ({ ...chat, text })),
    fillIn: (part: Partial<Details>) =>
      store.set((chat) => ({ ...chat, details: { ...chat.details, ...part } })),
    prepare: nothing,
    say: nothing,
    sendFiles: nothing,
    takeBack: nothing,
    chatToken: () => '',
  };
}

function sampleMessages({ design }: LiveChatPreviewMessage): PersonChatMessage[] {
  const message = { at: '', files: [], choices: [], clientKey: null, name: null };
  // With names switched off this is null, and the chat screen then puts the team's name above the
  // message.
  const name = design.window.showRepNames ? translate('Alex from your team') : null;
  return [
    { ...message, id: '1', from: 'visitor', text: translate('Hello! Are you open on Saturday?') },
    { ...message, id: '2', from: 'person', name, text: translate('Yes, from nine to one. See you then!') },
  ];
}
