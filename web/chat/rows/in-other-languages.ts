/*
 * Picks the messages worth translating and hands them to the translation hook, keeping the same
 * list until `messages` changes.
 */
import { useMemo } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { useTranslations } from '#web/ai/public/translations.ts';

/** Has what others wrote shown in the reader's language. */
export function useTranslatedMessages(messages: readonly ChatMessage[]): void {
  useTranslations(
    useMemo(
      () => messages.filter(isForeign).map(({ id, text }) => ({ kind: 'chat' as const, id, text })),
      [messages],
    ),
  );
}

/**
 * A `clientKey` marks the reader's own message, so it is left out.
 */
const isForeign = ({ kind, deleted, text, linkNote, clientKey }: ChatMessage): boolean =>
  kind !== 'system' && !deleted && text !== '' && !linkNote && clientKey === undefined;
