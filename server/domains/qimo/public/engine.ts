/** Asks the AI engine one of its tasks. */
import { write } from '#server/core/database.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import { charge, needAllowance } from '../allowance.ts';
import { ask } from '../asking.ts';
import type { EngineTask } from './engine-task.ts';

/** Otherwise plain rules answer. */
export const hasEngine = (): boolean => settings.ai.url !== '';

export const engineIsAvailable = (): boolean => hasEngine() || onLoopback();

/**
 * For what is over in seconds and of no use later. Everything else is `engineWork`. `organizationId`: whose allowance it
 * takes; null for people who are at none.
 */
export async function askEngine<Input, Reply>(
  task: EngineTask<Input, Reply>,
  record: NoInfer<Input>,
  organizationId: string | null,
): Promise<Reply> {
  if (organizationId === null) return (await ask(task, record)).reply;
  needAllowance(organizationId);
  const { reply, tokens } = await ask(task, record);
  if (tokens > 0) write(() => charge(organizationId, tokens));
  return reply;
}
