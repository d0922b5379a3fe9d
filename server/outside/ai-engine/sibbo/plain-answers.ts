/**
 * What plain rules answer with in place of an AI engine. They write English, each sentence whole and on a line of its own: so pages
 * can say it in the person's language (`translateSaid`).
 */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { AgentLookup, AgentLookupDone, LookupData, LookupTool } from '#shared/rules/sibbo-lookups.ts';
import type { LookupRefusal } from '#shared/vocabulary/sibbo.ts';
import { lookUp, type Word, type WordValues } from '#shared/words.ts';

export type Wanted = {
  [Tool in LookupTool]: { tool: Tool; args: Extract<AgentLookup, { tool: Tool }>['args'] };
}[LookupTool];

export const answer = (text: string, more: object = {}) => ({ kind: 'answer', text, ...more });
export const unsure = (text: string, more: object = {}) => answer(text, { mood: 'unsure', ...more });
export const lookInto = (...lookups: Wanted[]) => ({ kind: 'lookup', lookups });

/** Those sentences that there is a reason for. */
export const lines = (...sentences: readonly (string | false | null | undefined)[]): string =>
  sentences.filter(Boolean).join('\n');

/** Of what is no sentence, such as a title: `filled(wordKey('Be ready for “{title}”'), { title })`. */
export const filled = (key: Word, values: WordValues): string => lookUp({}, key, values);

/** Why a look-up told nothing. */
export const refusalOf = ({ rounds }: AgentEngineInput, wanted: LookupTool): LookupRefusal | undefined =>
  rounds
    .flatMap(({ lookups }) => lookups)
    .flatMap(({ tool, result }) => (tool !== wanted || result.ok ? [] : result.refusal))
    .at(-1);

/** What a look-up found; nothing while it was not made, null where it found nothing. */
export function found<Tool extends LookupTool>(
  { rounds }: AgentEngineInput,
  tool: Tool,
): { id: string; data: LookupData<Tool> } | null | undefined {
  const made = rounds
    .flatMap(({ lookups }) => lookups)
    .findLast((lookup): lookup is Extract<AgentLookupDone, { tool: Tool }> => lookup.tool === tool);
  if (!made) return undefined;
  return made.result.ok ? { id: made.id, data: made.result.data as LookupData<Tool> } : null;
}

export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);
