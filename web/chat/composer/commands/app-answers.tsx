import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import type { ChatCommand } from '#shared/records/chat.ts';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { askOnce, NO_ATTEMPTS } from '#web/foundation/send-once.ts';
import { createStore } from '#web/foundation/store.ts';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { lateAnswersQuery, putLateAnswerAway, runAppCommand } from '../queries.ts';
import type { CommandNote } from './command-notes.tsx';

type Place = { conversationId: string; parentId: string | null };

/** Asks connected apps what people type behind their commands. The answer of `run` is a note for the writer, if there is one. */
export function useAppCommands({ conversationId, parentId }: Place) {
  /** Whether it reached the app is not known: the same words are the same command, which runs once. */
  const [attempts] = useState(() => createStore(NO_ATTEMPTS));
  return async ({ name, app }: ChatCommand, text: string): Promise<ReactNode> => {
    const command = { name, text, ...(parentId && { parentId }) };
    const { note, posted } = await askOnce(attempts, command, (asked) =>
      runAppCommand(conversationId, asked),
    );
    if (note) return <AppNote app={app?.name ?? ''} text={note} />;
    return posted ? null : translate('/{name} was sent to {app}.', { name, app: app?.name ?? '' });
  };
}

const AppNote = ({ app, text }: { app: string; text: string }) => (
  <>
    <b dir="auto">{app}</b>: <ChatText text={text} mentions={[]} />
  </>
);

/** What apps answered here later. It waits until the person puts it away, on all their devices. */
export function useLateAnswers({ conversationId, parentId }: Place, hasApps: boolean) {
  const { data = [] } = useQuery({ ...lateAnswersQuery, enabled: hasApps });
  const puttingAway = useAction(putLateAnswerAway);
  const notes = data
    .filter((answer) => answer.conversationId === conversationId && answer.parentId === parentId)
    .map(({ id, app, text }): CommandNote => ({ id, text: <AppNote {...{ app, text }} /> }));
  return {
    notes: notes.filter(({ id }) => id !== puttingAway.variables || puttingAway.isError),
    putAway: (id: string) => puttingAway.mutate(id),
  };
}
