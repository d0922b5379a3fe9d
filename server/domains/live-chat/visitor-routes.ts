/**
 * What a website and its visitors ask. The widget's id stands in the website's source, so anybody can call these: nothing
 * here is believed, and each network has its limits.
 */

import { get, sql, write } from '#server/core/database.ts';
import { fileAnswer, keepFile } from '#server/core/files.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { callerAddress } from '#server/core/requests/callers.ts';
import { limitOfNetwork, strangerRoute } from '#server/core/strangers.ts';
import { addRecord, pictureOf, prepareToShow } from '#server/domains/files/public/records.ts';
import { isStorageFull } from '#server/domains/files/public/storage.ts';
import { tellOfChat, visitorWrote } from '#server/domains/tickets/public/live-chats.ts';
import { atMost } from '#shared/at-most.ts';
import type {
  BubbleDesign,
  PersonChatNews,
  StartedVisitorChat,
  VisitorPage,
} from '#shared/records/live-chat.ts';
import { fileQuery } from '#shared/rules/files.ts';
import {
  bubbleDesignQuery,
  type StartVisitorChat,
  startVisitorChatRule,
  visitorFileHeaders,
  visitorMessageRule,
  visitorNewsQuery,
} from '#shared/rules/live-chat-visitors.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { kindFromName, PICTURE_KINDS } from '#shared/vocabulary/files.ts';
import { VISITOR_FILE_MAX_BYTES } from '#shared/vocabulary/live-chat.ts';
import { answersTo, visitorNamed } from './answers.ts';
import { countryOf } from './countries.ts';
import { visitorIsHere } from './presence.ts';
import { type Chat, chatWithKey, isOpen, keyFrom, openVisitorChat, tellWords } from './public/chats.ts';
import { isSolved, newPuzzle } from './puzzles.ts';
import { chatHasEnded, chatOfKey, fileInChat, messageOf, messagesFor } from './reading.ts';
import { countriesOf, logoOf, logoPath, type Widget, widgetWith } from './settings.ts';
import { untilNews } from './waiting.ts';
import { isShownOn } from './websites.ts';

const limitChats = limitOfNetwork({
  most: 20,
  withinMs: 10 * 60_000,
  message: 'Too many chats from your network. Please try again in a few minutes.',
});
const limitMessages = limitOfNetwork({
  most: 120,
  withinMs: 60_000,
  message: 'Too many messages from your network. Please wait a minute.',
});
const limitBytes = limitOfNetwork({
  most: 30 * VISITOR_FILE_MAX_BYTES,
  withinMs: HOUR_MS,
  message: 'Too many files from your network. Please try again in an hour.',
});

/** A small picture can be as much work as a large one. */
const COUNTED_BYTES = 1024 * 1024;
/** One after the other, so that the team's own pictures never wait for those of strangers. */
const inTurn = atMost(1);

const CHAT_KEY = 'x-varno-chat-token';

/** Browsers keep a design for five minutes, so that a website's next pages do not ask again. */
const DESIGN_KEPT = 'private, max-age=300';

export const visitorRoutes = [
  // Other websites' pages may read the answer, also that there is none: otherwise they would take us for out of reach.
  strangerRoute(
    'GET',
    '/api/lc/w/:widget/design',
    { query: bubbleDesignQuery },
    ({ path, query, request }) => {
      // Whoever has a chat finds the way to it also once the chat is off. Only its key opens it, and a design is no secret.
      const widget = query.begun ? widgetWith(path.widget) : servedWidget(path.widget, request);
      const isShown = widget && isShownOn(widget, request);
      const headers = {
        'access-control-allow-origin': '*',
        'cache-control': isShown ? DESIGN_KEPT : 'no-store',
        vary: 'origin',
      };
      if (!isShown) return new Response(null, { status: 404, headers });
      const { design } = widget;
      const shown: BubbleDesign = { enabled: true, design, logoPath: logoPath(widget, true) };
      return Response.json(shown, { headers });
    },
  ),

  strangerRoute('GET', '/api/lc/w/:widget/logo', {}, ({ path, request }) => {
    const logos = logoOf(path.widget);
    if (!logos) throw notFound('There is no logo.');
    const isSmall = new URL(request.url).searchParams.has('small');
    return new Response(Buffer.from(isSmall ? logos.bubbleLogo : logos.logo), {
      headers: {
        'content-type': isSmall ? 'image/png' : 'image/webp',
        // Its address changes with it.
        'cache-control': 'public, max-age=31536000, immutable',
        'x-content-type-options': 'nosniff',
      },
    });
  }),

  strangerRoute('GET', '/api/lc/w/:widget', {}, ({ path, request }): VisitorPage => {
    const widget = widgetOfVisitor(path.widget, request) ?? needWidget(path.widget, request);
    const { name, greeting, awayText, askName, askEmail, questions, design } = widget;
    const shown = { name, greeting, awayText, askName, askEmail, questions, design };
    return { ...shown, logoPath: logoPath(widget), open: isOpen(widget.organizationId) };
  }),

  strangerRoute('GET', '/api/lc/w/:widget/puzzle', {}, ({ path, request }) => {
    needWidget(path.widget, request);
    return newPuzzle();
  }),

  strangerRoute(
    'POST',
    '/api/lc/w/:widget/chats',
    { body: startVisitorChatRule },
    async ({ path, body, request }): Promise<StartedVisitorChat> => {
      const { proof } = body;
      // Only this visitor was given it, and brings it again when the answer was lost. It leads to the same chat, also when it
      // comes with another organization's widget, or when the chat has been switched off since.
      const isBegun = proof && chatWithKey(keyFrom(proof.signature));
      const token = isBegun ? keyFrom(proof.signature) : await beginChat(path.widget, request, body);
      const chat = chatOfKey(token);
      visitorIsHere(chat.ticketId);
      return { token, messages: messagesFor(chat) };
    },
  ),

  strangerRoute(
    'GET',
    '/api/lc/chat',
    { query: visitorNewsQuery },
    async ({ request, query: { after, wait } }): Promise<PersonChatNews> => {
      const chat = chatFor(request);
      visitorIsHere(chat.ticketId);
      const messages = messagesFor(chat, after);
      if (messages.length > 0 || wait === 0) return { messages };
      await untilNews(chat.ticketId, wait * 1000, request);
      return { messages: messagesFor(chatFor(request), after) };
    },
  ),

  strangerRoute('POST', '/api/lc/chat/messages', { body: visitorMessageRule }, ({ request, body }) => {
    const chat = chatFor(request);
    limitMessages(request);
    const messageId = write(() => sentAs(chat, body.clientKey) ?? takeWords(chat, body));
    return { message: messageOf(chat, messageId) };
  }),

  strangerRoute(
    'POST',
    '/api/lc/chat/files',
    { headers: visitorFileHeaders },
    async ({ request, headers }) => {
      const chat = chatFor(request);
      const { 'x-file-name': name, 'x-varno-client-key': clientKey } = headers;
      const known = sentAs(chat, clientKey);
      if (known) return { message: messageOf(chat, known) };
      const kind = kindFromName(name);
      if (kind !== 'pdf' && !PICTURE_KINDS.includes(kind)) {
        throw new Refusal(415, 'kind', 'Only pictures and PDFs can be sent here.');
      }
      limitMessages(request);
      const size = Number(request.headers.get('content-length')) || VISITOR_FILE_MAX_BYTES;
      limitBytes(request, Math.max(size, COUNTED_BYTES));
      needRoom(chat);
      const { organizationId, ticketId } = chat;
      const content = uploadOf(request, VISITOR_FILE_MAX_BYTES);
      const kept = await keepFile(content, { organizationId, name }, (file) => {
        // The same photo may have come over a second connection, or the ticket may be gone.
        if (sentAs(chatFor(request), clientKey))
          throw new Refusal(409, 'sent', 'This file is there already.');
        addRecord(file, null);
        const attachments = [{ fileId: file.id, name: file.name, size: file.size }];
        return { fileId: file.id, messageId: takeWords(chat, { text: '', clientKey, attachments }) };
      });
      await inTurn(() => prepareToShow(kept.fileId));
      write(() => tellOfChat(ticketId));
      return { message: messageOf(chat, kept.messageId) };
    },
  ),

  strangerRoute('GET', '/api/lc/chat/files/:file', { query: fileQuery }, async ({ request, path, query }) => {
    const file = fileInChat(chatFor(request), path.file);
    const picture = query.thumb && (await pictureOf(file, 'thumbnail'));
    return fileAnswer(request, picture || file);
  }),
];

/** Answers the key to it. */
async function beginChat(widgetId: string, request: Request, body: StartVisitorChat): Promise<string> {
  const widget = needWidget(widgetId, request);
  const { text, page, proof } = body;
  const person = visitorNamed(widget, body);
  const answers = answersTo(widget.questions, body.answers);
  if (!proof) throw unsolved();
  limitChats(request);
  if (!(await isSolved(proof))) throw unsolved();
  const { signature: clientKey, challenge: puzzle } = proof;
  const { organizationId } = widget;
  return write(() => openVisitorChat({ organizationId, ...person, text, page, answers, clientKey, puzzle }))
    .token;
}

/** Whoever has a chat already goes on with it, also once the chat is off or not for where they are now. */
function widgetOfVisitor(widgetId: string, request: Request): Widget | undefined {
  const widget = widgetWith(widgetId);
  const chat = chatWithKey(request.headers.get(CHAT_KEY) ?? '');
  return chat && chat.organizationId === widget?.organizationId ? widget : undefined;
}

/** Nothing while the chat is off, and for visitors from elsewhere. */
function servedWidget(widgetId: string, request: Request): Widget | undefined {
  const widget = widgetWith(widgetId);
  if (!widget?.enabled) return undefined;
  const country = countryOf(callerAddress(request));
  return country === undefined || countriesOf(widget).includes(country) ? widget : undefined;
}

function needWidget(widgetId: string, request: Request): Widget {
  const widget = servedWidget(widgetId, request);
  if (!widget) throw notFound('This chat is not open.');
  return widget;
}

const chatFor = (request: Request): Chat => chatOfKey(request.headers.get(CHAT_KEY));

/** The visitor's page then solves another one by itself. */
const unsolved = () =>
  new Refusal(422, 'invalid', 'This page was open for too long. Send your message again.', ['proof']);

/** The message that came under this key before. */
const sentAs = ({ ticketId }: Chat, clientKey: string | undefined): string | undefined =>
  get<{ id: string }>(
    sql`select id from ticketMessages where ticketId = ${ticketId} and kind = 'in' and clientKey = ${clientKey}`,
  )?.id;

/** The team's page shows a ticket whole. For its visitor, a chat that is longer has ended, and a new one begins. */
const MOST_MESSAGES = 1000;

/** Part of a write. */
function takeWords(chat: Chat, message: Parameters<typeof visitorWrote>[1]): string {
  const ticket = get<{ messageCount: number }>(
    sql`select messageCount from tickets where id = ${chat.ticketId}`,
  );
  if ((ticket?.messageCount ?? 0) >= MOST_MESSAGES) throw chatHasEnded();
  const messageId = visitorWrote(chat.ticketId, message);
  tellWords({ ...chat, messageId, text: message.text, first: false });
  return messageId;
}

/** A visitor is told nothing of the organization's storage. Trying again would not help them. */
function needRoom({ organizationId }: Chat): void {
  if (!isStorageFull(organizationId)) return;
  throw new Refusal(413, 'no_room', 'Files cannot be sent here at the moment. Please describe it in words.');
}
