/**
 * What help asks of the server. Its screens talk to one client object: `app` is the signed-in person inside of the app, `web` a
 * visitor of the public page, whose key the page keeps itself.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  HelpAnswered,
  HelpArticle,
  HelpHandedOver,
  HelpInfo,
  HelpSession,
  HelpTurn,
  IntroSeen,
  TutorialList,
} from '#shared/records/help.ts';
import { inEnglish } from '#shared/words.ts';
import { apiRequest, LONG_PATIENCE_MS, type Method } from '#web/foundation/api.ts';
import { frameStorage } from '#web/foundation/device/frame-storage.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { HelpError, helpJson } from '#web/visitors/public/help-fetch.ts';
import { helpErrorStatus } from './help-error.ts';

export type HelpMode = 'app' | 'web';

export type HelpStart = {
  /** Of a visitor, who has no account. */
  person?: { firstName: string; lastName: string; email: string };
  /** The address of the website's page that they came from. */
  page?: string;
  /** Which of the apps a member uses. */
  app?: string;
};

export type HelpClient = {
  mode: HelpMode;
  info: () => Promise<HelpInfo>;
  /** Null when there is none. */
  read: () => Promise<HelpSession | null>;
  start: (request: HelpStart) => Promise<HelpSession>;
  turn: (text: string, clientKey: string) => Promise<HelpAnswered>;
  didntWork: (turnId: string) => Promise<HelpTurn>;
  askPerson: (note?: string) => Promise<HelpHandedOver>;
  end: () => Promise<void>;
  article: (slug: string) => Promise<HelpArticle>;
  videos: () => Promise<TutorialList>;
  /** The key to the session's chat with Halvo Support. */
  chatToken: (sessionId: string) => string | null;
  keepChatToken: (sessionId: string, token: string | undefined) => void;
};

/** The first answer of a session. Servers may wrap it, and give the key beside it or in it. */
type Started = { session: HelpSession; token?: string } | HelpSession;

export function splitStartAnswer(answer: Started): { session: HelpSession; token: string | undefined } {
  const session = 'session' in answer ? answer.session : answer;
  return { session, token: answer.token ?? session.token };
}

const unwrapAnswer = (answer: { answer: HelpTurn } | HelpTurn): HelpTurn =>
  'answer' in answer ? answer.answer : answer;

const unwrapArticle = (answer: { article: HelpArticle } | HelpArticle): HelpArticle =>
  'article' in answer ? answer.article : answer;

const PUBLIC = '/api/help/v1';
/** What both ways have in common: the articles are for everybody. */
const article = async (slug: string): Promise<HelpArticle> =>
  unwrapArticle(await helpJson(`${PUBLIC}/articles/${encodeURIComponent(slug)}`));

export const helpClient = (mode: HelpMode): HelpClient => (mode === 'app' ? appClient() : webClient());

async function unlessMissing<Answer>(asked: Promise<Answer>): Promise<Answer | null> {
  try {
    return await asked;
  } catch (error) {
    if (helpErrorStatus(error) === 404) return null;
    throw error;
  }
}

function appClient(): HelpClient {
  const keyOf = (sessionId: string) => `halvovarno-help:chat:${sessionId}`;
  const ask = <Answer>(method: Method, path: string, body?: unknown) =>
    // An answer may have to be thought up first.
    apiRequest<Answer>(method, `/help${path}`, body, { patience: LONG_PATIENCE_MS });
  const keepChatToken = (sessionId: string, token: string | undefined) => {
    if (token) frameStorage.set(keyOf(sessionId), token);
  };
  return {
    mode: 'app',
    info: () => ask('GET', '/info'),
    async read() {
      const session = await unlessMissing(ask<HelpSession>('GET', '/session'));
      if (session) keepChatToken(session.id, session.token);
      return session;
    },
    async start({ app }) {
      const answer = await ask<Started>('POST', '/sessions', { consent: true, ...(app && { app }) });
      const { session, token } = splitStartAnswer(answer);
      keepChatToken(session.id, token);
      return session;
    },
    turn: (text, clientKey) => ask('POST', '/turns', { text, clientKey }),
    didntWork: async (turnId) => unwrapAnswer(await ask('POST', '/didnt-work', { turnId })),
    askPerson: (note) => ask('POST', '/ask-person', note ? { note } : {}),
    end: () => ask('DELETE', '/session'),
    article,
    videos: () => ask('GET', '/videos'),
    chatToken: (sessionId) => frameStorage.get(keyOf(sessionId)),
    keepChatToken,
  };
}

const WEB_KEY = 'halvovarno-help:web';

function webClient(): HelpClient {
  const ask = <Answer>(method: Method, path: string, json?: unknown, headers?: Record<string, string>) =>
    helpJson<Answer>(`${PUBLIC}${path}`, { method, json, headers, patience: LONG_PATIENCE_MS });
  /** Of the visitor's own session. Without one nothing is asked. */
  const askOwn = async <Answer>(method: Method, path: string, json?: unknown): Promise<Answer> => {
    const token = frameStorage.get(WEB_KEY);
    if (!token) throw new HelpError(404, inEnglish('No chat yet.'));
    return await ask(method, path, json, { 'X-Varno-Help-Token': token });
  };
  return {
    mode: 'web',
    info: () => ask('GET', '/info'),
    async read() {
      const session = await unlessMissing(askOwn<HelpSession>('GET', '/session'));
      if (!session) frameStorage.remove(WEB_KEY);
      return session;
    },
    async start({ person, page }) {
      const answer = await ask<Started>('POST', '/sessions', { ...person, ...(page && { page }) });
      const { session, token } = splitStartAnswer(answer);
      if (token) frameStorage.set(WEB_KEY, token);
      return session;
    },
    turn: (text, clientKey) => askOwn('POST', '/turns', { text, clientKey }),
    didntWork: async (turnId) => unwrapAnswer(await askOwn('POST', '/didnt-work', { turnId })),
    askPerson: (note) => askOwn('POST', '/ask-person', note ? { note } : {}),
    async end() {
      try {
        await askOwn('DELETE', '/session');
      } finally {
        frameStorage.remove(WEB_KEY);
      }
    },
    article,
    videos: () => ask('GET', '/videos'),
    chatToken: () => frameStorage.get(WEB_KEY),
    keepChatToken: (_, token) => {
      if (token) frameStorage.set(WEB_KEY, token);
    },
  };
}

const FIVE_MINUTES = 5 * 60_000;

const tutorialsQuery = queryOptions({
  queryKey: ['varno', 'help-videos'],
  meta: { staleOn: {} },
  queryFn: () => helpClient('app').videos(),
  staleTime: FIVE_MINUTES,
});

export const useTutorials = ({ enabled = true } = {}) => useQuery({ ...tutorialsQuery, enabled });

const introQuery = queryOptions({
  queryKey: ['varno', 'intro'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<IntroSeen>('GET', '/me/intro'),
  staleTime: Number.POSITIVE_INFINITY,
  refetchOnWindowFocus: false,
});

export const useIntro = () => useQuery(introQuery);

/** The person has closed the tour. It does not open by itself again. */
export async function markIntroSeen(): Promise<void> {
  const seen = await apiRequest<IntroSeen>('PUT', '/me/intro', { seen: true });
  appQueryCache.setQueryData(introQuery.queryKey, seen);
}
