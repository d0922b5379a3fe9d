/** What a corrected name changes: the summary's words, its clients, and what Sibbo hears from now on. */
import type { ClientMention } from '#shared/records/meetings.ts';
import { sameWord } from '#shared/texts/whole-words.ts';
import { CUSTOM_WORD_LIMITS } from '#shared/vocabulary/dictation.ts';
import type { NamePair } from './summary-texts.ts';

export type NameFix = {
  pairs: NamePair[];
  clients: ClientMention[];
  /** Null where there is nothing to learn. */
  memory: { heard: string; right: string } | null;
};

/** `clientId`: null where somebody typed the name. Null: it is no client. */
export type ClientChoice = { clientId: string | null; name: string } | null;

const eachOnce = (clients: readonly ClientMention[]): ClientMention[] =>
  clients.filter(({ name }, place) => clients.findIndex((other) => sameWord(other.name, name)) === place);

function worthLearning(typedHeard: string, typedRight: string): NameFix['memory'] {
  const [heard, right] = [typedHeard.trim(), typedRight.trim()];
  const fits = (word: string) => word !== '' && word.length <= CUSTOM_WORD_LIMITS.chars;
  return fits(heard) && fits(right) && !sameWord(heard, right) ? { heard, right } : null;
}

export function changeMentionedClient(
  clients: readonly ClientMention[],
  index: number,
  choice: ClientChoice,
): NameFix {
  const old = clients[index];
  if (!choice || !old) {
    return { pairs: [], clients: clients.filter((_, place) => place !== index), memory: null };
  }
  const { clientId, name } = choice;
  const heard = old.heard?.trim() ? old.heard : old.name;
  const changed: ClientMention = {
    clientId,
    name,
    heard: old.heard ?? (sameWord(old.name, name) ? null : old.name),
    seq: old.seq,
  };
  return {
    pairs: [...new Set([old.name, heard])]
      .filter((text) => text !== name)
      .map((text) => [text, name] as const),
    clients: eachOnce(clients.map((client, place) => (place === index ? changed : client))),
    memory: worthLearning(heard, name),
  };
}

/** Somebody typed what the summary says, and what is right. */
export function replaceClient(clients: readonly ClientMention[], heard: string, right: string): NameFix {
  return {
    pairs: heard === right ? [] : [[heard, right]],
    clients: eachOnce(
      clients.map((client) =>
        sameWord(client.name, heard)
          ? { clientId: null, name: right, heard: client.heard ?? client.name, seq: client.seq }
          : client,
      ),
    ),
    memory: worthLearning(heard, right),
  };
}
