/** Open pages of boards, for tests of the routes. */
import { randomUUID } from 'node:crypto';
import type { openTestServer } from '#server/core/testing.ts';
import type { BoardEvent, BoardOp, BoardSnapshot, OpenedBoard } from '#shared/records/boards.ts';

type TestServer = ReturnType<typeof openTestServer>;
type Person = ReturnType<TestServer['join']>;

export function boardPages(server: TestServer) {
  /** Requests with the key of somebody who is on the board. */
  async function pageOf(key: string) {
    const ask = async <Body = never>(method: string, path: string, sent?: unknown, headers = {}) => {
      const response = await server.fetch(`/api/j/${key}${path}`, {
        method,
        headers: { 'x-ketto-request': '1', ...headers },
        body: sent === undefined ? null : JSON.stringify(sent),
      });
      const text = await response.text();
      return { status: response.status, body: (text ? JSON.parse(text) : undefined) as Body };
    };
    const snapshot = async () => (await ask<BoardSnapshot>('GET', '/snapshot')).body;
    const { pages, me, seq } = await snapshot();
    const send = (ops: BoardOp[], batch: string = randomUUID()) =>
      ask('POST', '/ops', ops, { 'x-batch-key': batch });
    return { key, ask, send, snapshot, pageId: pages[0]?.id ?? '', personId: me.personId, seq };
  }

  return {
    pageOf,
    /** A member opens it in the app. */
    openPage: async (person: Person, boardId: string) =>
      pageOf((await person.ask<OpenedBoard>('POST', `/boards/${boardId}/open`)).body.key),

    /** What the page is told from now on; `from`: the last change that it has. */
    listen: async (key: string, from: number) => {
      const response = await server.fetch(`/api/j/${key}/stream?tf=1&lastEventId=${from}`);
      let text = '';
      const read = new WritableStream<string>({ write: (part) => void (text += part) });
      let isOver = false;
      void response.body
        ?.pipeThrough(new TextDecoderStream())
        .pipeTo(read)
        .finally(() => {
          isOver = true;
        });
      return () => {
        const events = [...text.matchAll(/^data: (.+)$/gm)].map(
          ([, data]) => JSON.parse(data ?? '') as BoardEvent,
        );
        return { events, hasReset: text.includes('event: reset'), isOver, text };
      };
    },
  };
}
