/*
 * Puts together the page of one conversation: header, notices, messages, the place to write, a
 * side panel and the settings dialogs. The id from the route leads to the messages and, until
 * those are read, to what the sidebar knows, so that the header can show early. Jumps decide which
 * stretch of messages is read and what the list shows. A live event about the conversation reads
 * it again. If that is refused, a bar replaces the composer; other errors appear as a notice and
 * leave the composer alone.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { Link, useParams } from 'react-router';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import type { TicketCard } from '#shared/records/ticket-card.ts';
import { CrmClientProvider } from '#web/crm/public/crm-client.tsx';
import { ComposerTargetProvider } from '#web/files/public/sending/composer-target.tsx';
import { dropAreaMark } from '#web/files/public/sending/drop-area.ts';
import { showBeforeReading, wasRefused } from '#web/foundation/api.ts';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { ReconnectingNotice } from '#web/foundation/live/live-status.tsx';
import text from '#web/foundation/look/text.module.css';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { useTicketClient } from '#web/tickets/public/ticket-client.ts';
import { type SettingsDialog, SettingsDialogs } from '../channels/settings-dialogs.tsx';
import { ChatComposer } from '../composer/chat-composer.tsx';
import { lastAnswerableMessage } from '../composer/quick-answers.ts';
import { type MessageSender, useMessageSender } from '../data/use-message-sender.ts';
import { useConversationMessages } from '../data/use-messages.ts';
import { MessageList } from '../list/message-list.tsx';
import { Audience } from '../public/audience.tsx';
import { MessageJumpProvider } from '../rows/reply-context.tsx';
import { aboveKeyboard } from './above-keyboard.ts';
import { ArchivedBar, ChannelJoinBar, mayJoin, TakenOutBar } from './bars.tsx';
import style from './conversation.module.css';
import { ConversationHeader } from './conversation-header.tsx';
import { ConversationStart } from './conversation-start.tsx';
import { FeatureParts } from './feature-parts.tsx';
import { usePanel } from './panels/panel.ts';
import { ShownPanel } from './panels/shown-panel.tsx';
import { useJump } from './use-jump.ts';

export function ConversationScreen() {
  const { id = '' } = useParams();
  // The key makes a new component for each id, so the discussed ticket, the open settings and
  // wasThere do not carry over into the next conversation.
  return <OpenConversation key={id} id={id} />;
}

function OpenConversation({ id }: { id: string }) {
  const [panel, setPanel] = usePanel();
  // A ticket that takes the side panel's place. It and panel exclude each other: openPanel clears
  // this one, and opening a discussion clears the panel. The header is told of no panel while a
  // ticket is discussed, so none of its buttons looks pressed.
  const [discussed, setDiscussed] = useState<TicketCard | null>(null);
  const [settings, setSettings] = useState<SettingsDialog | null>(null);
  const openPanel: typeof setPanel = (next) => {
    setDiscussed(null);
    setPanel(next);
  };
  // Goes through openPanel, so a thread also puts away a discussed ticket.
  const openThread = (rootId: string, replyId?: string) => openPanel({ kind: 'thread', rootId, replyId });
  const { around, shown, onShown, jump, hasArrived, toNewest } = useJump(id, openThread);
  // What was read stays undefined until the messages arrive, and much below depends on that. The
  // stretch to read is given by around, which comes from the jump, so useJump has to run first.
  const { conversation: read, pages, isPending, error, refetch } = useConversationMessages(id, around);
  const conversation = useKnownConversation(id, read);
  const sender = useMessageSender(id, null, toNewest);
  useFollowConversation(id, () => void refetch());
  useDocumentTitle(conversation ? conversationTitle(conversation) : translate('Team chat'));
  // State keeps the value of the first render: whether the messages were at hand already when the
  // screen opened. A later read does not change it, so the effect below concerns the opening
  // alone.
  const [wasThere] = useState(read !== undefined);
  useLayoutEffect(() => {
    if (wasThere) void showBeforeReading();
  }, [wasThere]);

  // In the tests a 404 counts as refused, while 401 and 429 do not. Those may pass, so the
  // composer stays and the error is shown as a notice.
  const isOut = wasRefused(error);
  // Stands ahead of the early return because hooks must run on every render, so the conversation
  // may still be undefined here.
  const client = useTicketClient(conversation?.ticket?.id);

  // Neither the messages nor the sidebar have given a conversation for this id. While the read is
  // pending that can still change; afterwards the person gets the error and a way back.
  if (!conversation) return isPending ? <SkeletonRows /> : <NotThere {...{ error, refetch }} />;
  // The list waits for both the messages and the arrival of a jump. Until then rows of
  // placeholders stand in for it, or nothing after an error, since the notice or the bar already
  // tells what happened. While newer messages are not loaded, answering is undefined: the last one
  // at hand would not be the last of the conversation.
  return (
    <CrmClientProvider client={client}>
      <div ref={aboveKeyboard} className={style.screen}>
        <ComposerTargetProvider>
          <MessageJumpProvider onJump={(id, seq) => jump({ id, seq })}>
            <section
              aria-label={conversationTitle(conversation)}
              className={style.conversation}
              {...dropAreaMark}
            >
              <ConversationHeader
                conversation={conversation}
                panel={discussed ? null : panel}
                onPanel={openPanel}
                onSettings={setSettings}
              />
              <div className={style.notices}>
                <ReconnectingNotice />
                <FeatureParts part="Bar" conversation={conversation} />
                {/* It leaves the focus where somebody writes. */}
                {error && !isOut && (
                  <Notice kind="error">
                    {errorText(error)} {!read && <TryAgain refetch={refetch} />}
                  </Notice>
                )}
              </div>
              {read && hasArrived ? (
                <MessageList
                  around={around}
                  conversation={conversation}
                  {...pages}
                  sender={sender}
                  onOpenThread={openThread}
                  onOpenDiscussion={(ticket) => {
                    // The other half of the rule in openPanel: whichever of the two opens, the
                    // other closes.
                    setPanel(null);
                    setDiscussed(ticket);
                  }}
                  onLatest={toNewest}
                  show={shown}
                  onShown={onShown}
                  empty={<ConversationStart conversation={conversation} onOpen={setSettings} />}
                />
              ) : (
                <div className={style.waiting}>{!error && <SkeletonRows />}</div>
              )}
              {isOut ? (
                <TakenOutBar conversation={conversation} parentId={null} />
              ) : (
                <Foot
                  conversation={conversation}
                  sender={sender}
                  answering={pages.hasNewer ? undefined : lastAnswerableMessage(pages.messages)}
                />
              )}
            </section>
          </MessageJumpProvider>
        </ComposerTargetProvider>
        <ShownPanel
          {...{ conversation, isOut, panel, discussed, openThread }}
          onClose={() => openPanel(null)}
          onJump={jump}
          onSettings={setSettings}
        />
        <SettingsDialogs conversation={conversation} open={settings} onClose={() => setSettings(null)} />
      </div>
    </CrmClientProvider>
  );
}

/** Until its messages are here, a conversation is what the sidebar knows of it. */
function useKnownConversation(id: string, read: Conversation | undefined): Conversation | undefined {
  const { data: side } = useChatSidebar();
  // What was read wins, and the sidebar only fills in before that. While the sidebar is loading
  // too, both lists count as empty and the result is undefined.
  return read ?? [...(side?.channels ?? []), ...(side?.direct ?? [])].find((known) => known.id === id);
}

/** Its name, its people or what can be done there may change while it is open. */
function useFollowConversation(id: string, refetch: () => void): void {
  // The caller passes a new function on each render. As an effect event the latest one is called,
  // without being a dependency that would end and restart the listening each time.
  const change = useEffectEvent(refetch);
  // What onLiveEvent returns is handed to React as the cleanup, for when the id changes or the
  // screen closes.
  useEffect(
    () => onLiveEvent((event) => event.type === 'conversation' && event.conversationId === id && change()),
    [id],
  );
}

/**
 * The promise matters to both retry buttons, which count as pending until it settles.
 */
type Refetch = { refetch: () => Promise<unknown> };

function TryAgain({ refetch }: Refetch) {
  // A mutation for the sake of its pending state: the button cannot be pressed again while a read
  // runs. The outcome shows through the error of the query, not here.
  const again = useMutation({ mutationFn: refetch });
  return (
    <PlainButton disabled={again.isPending} onClick={() => again.mutate()}>
      {translate('Try again')}
    </PlainButton>
  );
}

/**
 * After a refusal only the link back is offered, as asking again is left to errors that may pass.
 */
function NotThere({ error, refetch }: { error: unknown } & Refetch) {
  const again = useMutation({ mutationFn: refetch });
  return (
    <div className={style.notThere}>
      <Link to="/app/chat" className={text.link}>
        {translate('Team chat')}
      </Link>
      <h1 className={text.hidden}>{translate('Conversation')}</h1>
      <ErrorNotice error={error} />
      {!wasRefused(error) && (
        <Button variant="secondary" busy={again.isPending} onClick={() => again.mutate()}>
          {translate('Try again')}
        </Button>
      )}
    </div>
  );
}

type FootProps = {
  conversation: Conversation;
  sender: MessageSender;
  /**
   * Undefined where no message can be answered, or while newer ones are not loaded.
   */
  answering: ChatMessage | undefined;
};

/** Where one writes, or why one cannot. */
function Foot({ conversation, sender, answering }: FootProps) {
  // Has to come first: mayJoin is false for an archived channel, so without this line the composer
  // would show there.
  if (conversation.archived) return <ArchivedBar conversation={conversation} />;
  // A channel that is not joined, with can.post true, gets the bar. Once joined is true, the same
  // conversation goes on to the composer below.
  if (mayJoin(conversation)) return <ChannelJoinBar conversation={conversation} />;
  return (
    <ChatComposer
      conversation={conversation}
      sender={sender}
      placeholder={translate('Message {name}', { name: conversationTitle(conversation) })}
      audience={<Audience conversation={conversation} />}
      answering={answering}
    />
  );
}
