import type { Colleague } from './test.ts';

/** The id of somebody's direct conversation with others. */
export async function directWith({ api }: Colleague, ...others: readonly Colleague[]): Promise<string> {
  const data = { membershipIds: others.map(({ membershipId }) => membershipId) };
  const { id } = (await (await api.post('/api/v1/chat/direct', { data })).json()) as { id: string };
  return id;
}
