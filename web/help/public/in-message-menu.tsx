/** What one can do with a message in team chat while a member of Halvo Support is here. */
import { LifeBuoy } from 'lucide-react';
import { wordKey } from '#shared/words.ts';
import type { MessageMenuEntry } from '#web/chat/public/in-chat.ts';
import { isShownIn, showToSupport, stopShowing, visitNow } from '../visits/visit-now.ts';

/** They have no list of notes to self, nor of what the team says about tickets. */
const canBeShown: MessageMenuEntry['isOn'] = ({ kind }, conversation) =>
  visitNow.get().visit !== null && kind !== 'system' && conversation.kind !== 'ticket' && !conversation.self;

const isShown = (id: string) => isShownIn(visitNow.get(), 'message', id);

export const supportEntries: readonly MessageMenuEntry[] = [
  {
    icon: <LifeBuoy />,
    label: wordKey('Show to Halvo Support'),
    isOn: (message, conversation) => canBeShown(message, conversation) && !isShown(message.id),
    membersOnly: true,
    act: ({ id }) => showToSupport('message', id),
  },
  {
    icon: <LifeBuoy />,
    label: wordKey('Stop showing to Halvo Support'),
    isOn: (message, conversation) => canBeShown(message, conversation) && isShown(message.id),
    membersOnly: true,
    act: ({ id }) => stopShowing('message', id),
  },
];
