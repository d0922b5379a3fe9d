/** Lists that one person edits for a while, and others too. Entries are told apart by their ids. */
type Entry = { id: string };

/**
 * The list in an editor once its save was answered: each entry as the server has it, and those of colleagues. What somebody
 * changed, added or removed while the answer was on its way stays as they have it.
 */
export function refill<One extends Entry>(
  now: readonly One[],
  { sent, saved }: { sent: readonly One[]; saved: readonly One[] },
): One[] {
  const unchanged = new Set(sent);
  const answers = new Map(saved.map((entry) => [entry.id, entry]));
  const known = new Set([...now, ...sent].map(({ id }) => id));
  return [
    ...now.flatMap((entry) => (unchanged.has(entry) ? (answers.get(entry.id) ?? []) : entry)),
    ...saved.filter(({ id }) => !known.has(id)),
  ];
}
