import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useRef } from 'react';
import type { ChatCommand } from '#shared/records/chat.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { newClientKey } from '#web/foundation/client-key.ts';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { lateAnswersQuery, putLateAnswerAway, runAppCommand } from '../queries.ts';
import type { CommandNote } from './command-notes.tsx';

type Place = { conversationId: string; parentId: string | null };

/** Asks connected apps what people type behind their commands. The answer of `run` is a note for the writer, if there is one. */
export function useAppCommands({ conversationId, parentId }: Place) {
  /** Whether it reached the app is not known: the same words are the same command, which runs once. */
  const lost = useRef({ typed: '', clientKey: '' });
  return async ({ name, app }: ChatCommand, text: string): Promise<ReactNode> => {
    const typed = `${name} ${text}`;
    const clientKey = lost.current.typed === typed ? lost.current.clientKey : newClientKey();
    lost.current = { typed, clientKey };
    const command = { name, text, clientKey, ...(parentId && { parentId }) };
    try {
      const { note, posted } = await runAppCommand(conversationId, command);
      lost.current = { typed: '', clientKey: '' };
      if (note) return <AppNote app={app?.name ?? ''} text={note} />;
      return posted ? null : translate('/{name} was sent to {app}.', { name, app: app?.name ?? '' });
    } catch (error) {
      if (wasRefused(error)) lost.current = { typed: '', clientKey: '' };
      throw error;
    }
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
