/**
 * The list in an editor once its save was answered: each entry as the server has it, but for those that somebody changed,
 * added or removed while the answer was on its way. Those stay as they are.
 */
export function refill<Entry extends { id: string }>(
  now: readonly Entry[],
  { sent, saved }: { sent: readonly Entry[]; saved: readonly Entry[] },
): Entry[] {
  const unchanged = new Set(sent);
  const answers = new Map(saved.map((entry) => [entry.id, entry]));
  return now.map((entry) => (unchanged.has(entry) ? (answers.get(entry.id) ?? entry) : entry));
}
