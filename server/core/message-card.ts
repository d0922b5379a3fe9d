/** How an area gives cards to the messages of team chat: polls, shared tickets, calls. */
import type { z } from 'zod';
import type { Conversation } from '#shared/records/chat.ts';
import type { NewsKind } from '#shared/vocabulary/notifications.ts';
import type { Member } from './accounts.ts';

export type MessageCard<Shown> = {
  /**
   * What the reader gets of these records now, by their ids. It is asked once for a page of messages, with the reader's
   * rights of that moment. A message whose record is missing here has no card.
   */
  read: (reader: Member, recordIds: readonly string[]) => ReadonlyMap<string, Shown>;
  /** It stands in place of the text, which is not edited then. */
  inPlaceOfText?: true;
  /** It goes along when the message is forwarded. Only for what each reader sees by rights of their own. */
  isForwarded?: true;
  /** How people post it. Absent where only the server itself does, with `addMessage`. */
  post?: CardPost;
  /**
   * People add it to their own words: the request has a token for it, under the card's name. Part of the write that posts the
   * message; answers the record's id.
   */
  goesAlong?: (member: Member, token: string) => string;
};

type Posted = { clientKey: string };

export type CardPost = {
  /** The field of the request that tells it from other messages. */
  field: string;
  /** Of the whole request. */
  rule: z.ZodType<Posted>;
  make: MakeCard<Posted>;
};

/** `messageId`: of the message that the card is about to have. */
type MakeCard<Given> = (
  member: Member,
  posted: Given,
  conversation: Conversation,
  messageId: string,
) => CardContent;

/** What becomes the message. Its text stands for the card in quotes, pins, search and notices. */
export type CardContent = {
  recordId: string;
  text: string;
  /** Membership ids. */
  mentions?: readonly string[];
  fileIds?: string[];
  /** Whom it concerns in another way than other messages there: membership ids, as in `notify`. */
  concerns?: { readonly [Kind in NewsKind]?: readonly string[] };
};

/**
 * `make` is part of the write that posts the message: it checks what the person may do, and makes the record. Whether they
 * may write in the conversation is known by then.
 */
export const cardPost = <Given extends Posted>(
  field: keyof Given & string,
  rule: z.ZodType<Given>,
  make: MakeCard<Given>,
): CardPost => ({ field, rule, make: make as CardPost['make'] });
