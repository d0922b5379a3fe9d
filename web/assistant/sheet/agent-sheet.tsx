/*
 * Renders the sheet for the Sibbo that can act, and switches its content between the chat, the
 * wardrobe and one task screen at a time. A single chat session is made per mount and outlives
 * these switches; its store drives the figure's stage and size and the button for a new chat. The
 * children report recording and running tasks upwards through callbacks, because the frame around
 * them shows both.
 */
import { MessageSquarePlus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useMatch } from 'react-router';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { SibboAgentChat } from '../talk/agent-chat.tsx';
import { createChatSession, isBusy } from '../talk/chat-session.ts';
import type { TaskName } from '../task-screens/task.ts';
import { TaskScreen } from '../task-screens/task-screen.tsx';
import { SheetFrame, type SheetProps, useSheetRefs } from './sheet-frame.tsx';

/** The chat with Sibbo who looks things up and proposes, and the screens for one task that take its place. */
export function AgentSheet({ status, place, inCall, onClose, titleId }: SheetProps) {
  const { user, membership } = useMe().me;
  // The initialiser runs on mount only, so the turns survive later renders, and a place or
  // membership that changes afterwards does not reach this session.
  const [session] = useState(() =>
    createChatSession({ userId: user.id, membershipId: membership?.id ?? '' }, place),
  );
  const state = useStore(session.state);
  const [mode, setMode] = useState<'chat' | 'wardrobe' | TaskName>('chat');
  const [isRecording, setRecording] = useState(false);
  const [isTaskRunning, setTaskRunning] = useState(false);
  // The pattern has to match the whole path, so a page nested below a ticket gives null too.
  const ticketId = useMatch('/app/tickets/:id')?.params.id ?? null;
  const refs = useSheetRefs();
  const { body } = refs;

  const { length: turns } = state.turns;
  useEffect(() => {
    // The newest stands first. Whoever is writing on a card keeps it in sight.
    const isOnCard = document.activeElement?.matches('li textarea') ?? false;
    // With no turns the body stays where it is scrolled.
    if (turns > 0 && !isOnCard) body.current?.scrollTo({ top: 0 });
  }, [turns, body]);

  // All modes share one scrolling body, so without the reset a new screen would open as far down
  // as the last one was scrolled.
  const open = (next: typeof mode) => {
    setMode(next);
    body.current?.scrollTo({ top: 0 });
  };
  const isChat = mode === 'chat';
  // False outside the chat, even when the session has turns. With three turns the figure is 48
  // pixels in the chat, 64 in a task and 132 in the wardrobe.
  const hasTurns = isChat && turns > 0;
  const isTask = !isChat && mode !== 'wardrobe';
  const latest = state.turns.findLast((turn) => turn.from === 'sibbo');
  return (
    <SheetFrame
      {...{ refs, titleId, onClose }}
      isDressing={mode === 'wardrobe'}
      onDress={isTask ? undefined : (isDressing) => open(isDressing ? 'wardrobe' : 'chat')}
      size={hasTurns ? 48 : isTask ? 64 : 132}
      stage={{
        vavado: status.vavado,
        inCall,
        isRecording,
        isThinking: isTask ? isTaskRunning : isBusy(state),
        hasFailed: !isTask && state.error !== null,
        latest: isTask ? undefined : latest?.result.answer,
      }}
      buttons={
        hasTurns && (
          <IconButton
            label={translate('New chat')}
            icon={<MessageSquarePlus />}
            disabled={state.isAsking}
            onClick={() => {
              // This button stands only while there are turns, so the focus goes to the heading,
              // which stays, instead of vanishing with the button.
              session.startNew();
              refs.focusHead();
            }}
          />
        )
      }
    >
      {isTask ? (
        <TaskScreen
          task={mode}
          ticketId={ticketId}
          onBack={() => {
            // The task screen that held the focus is replaced by the chat, so the focus needs a
            // place that remains.
            open('chat');
            refs.focusHead();
          }}
          onLeave={onClose}
          onRunning={setTaskRunning}
          onRecording={setRecording}
        />
      ) : (
        <SibboAgentChat
          {...{ session, place, ticketId, inCall, onClose }}
          box={refs.box}
          abilities={status.abilities}
          onRecording={setRecording}
          onFocusHead={refs.focusHead}
          onOpen={open}
        />
      )}
    </SheetFrame>
  );
}
