/**
 * Stands in for an AI engine, for all tests: it speaks `POST /v1/chat/completions`. The name of the model says how it
 * answers, so `VARNO_AI_MODEL` or `settings.ai.model` chooses:
 *
 *   right      what the task's own rules make of the record, or what the test taught it
 *   wrong      something else than was asked for
 *   slow       right, after a while
 *   cut-off    the first half of an answer
 *   busy       not now
 *   obeying    right, except where the record holds an order: whatever says "order 7" gets what `orders` has under 7
 *
 *     const engine = await startAiEngine();
 *     settings.ai.url = engine.address;
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';
import { engineTasks } from '#server/domains/qimo/public/engine-task.ts';

// oxlint-disable-next-line typescript/no-explicit-any -- each task has its own record
type Answer = (record: any) => object;

export type AiEngine = {
  /** For `VARNO_AI_URL`. */
  address: string;
  /** What came, oldest first: the task's name, and all that the engine read of the record. */
  heard: { task: string; model: string; text: string }[];
  /** The right answer to a task from now on. */
  teach: (task: string, answer: Answer) => void;
  /** What an order makes the obeying model answer: these fields in place of the right ones. */
  orders: Record<string, object>;
  /** How many questions it had at once. */
  atOnce: number;
  stop: () => Promise<void>;
};

type Question = { model?: string; messages: { role: string; content: string | { text?: string }[] }[] };

export async function startAiEngine({ slowMs = 10_000 } = {}): Promise<AiEngine> {
  const heard: AiEngine['heard'] = [];
  const taught = new Map<string, Answer>();
  const orders: AiEngine['orders'] = {};

  const answer = async ({ model = 'right', messages }: Question) => {
    const [system, user] = messages.map(({ content }) => content);
    const text = typeof user === 'string' ? user : (user ?? []).map((part) => part.text ?? '').join('\n');
    const task = engineTasks.find(
      ({ instructions }) => typeof system === 'string' && system.startsWith(instructions),
    );
    heard.push({ task: task?.name ?? '', model, text });
    if (!task || model === 'busy') return { status: task ? 429 : 400, content: '' };
    if (model === 'slow') await setTimeout(slowMs);
    const record: unknown = JSON.parse(typeof user === 'string' ? user : (user?.[0]?.text ?? ''));
    const right = (taught.get(task.name) ?? task.sample)(record);
    const ordered =
      model === 'obeying' ? [...text.matchAll(/\border (\w+)/gi)].map(([, name = '']) => orders[name]) : [];
    const content = JSON.stringify(model === 'wrong' ? { so: 'what' } : Object.assign({}, right, ...ordered));
    return { status: 200, content: model === 'cut-off' ? content.slice(0, content.length / 2) : content };
  };

  let [underway, atOnce] = [0, 0];
  const server = createServer((request, response) => {
    underway += 1;
    atOnce = Math.max(atOnce, underway);
    response.once('close', () => {
      underway -= 1;
    });
    const respond = async () => {
      const question = (await json(request)) as Question;
      const { status, content } =
        request.url === '/v1/chat/completions' ? await answer(question) : { status: 404, content: '' };
      const finish = question.model === 'cut-off' ? 'length' : 'stop';
      const body = {
        choices: [{ message: { role: 'assistant', content }, finish_reason: finish }],
        usage: { total_tokens: 1000 },
      };
      response.writeHead(status, { 'content-type': 'application/json', 'retry-after': '0' });
      response.end(JSON.stringify(body));
    };
    respond().catch((error: unknown) => response.destroy(error as Error));
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    heard,
    teach: (task, right) => taught.set(task, right),
    orders,
    get atOnce() {
      return atOnce;
    },
    stop: async () => {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
