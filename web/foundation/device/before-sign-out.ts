/** Whoever keeps something on this device that signing out would lose asks the person first. Answers whether they go all the same. */
type Question = () => Promise<boolean>;

const questions = new Set<Question>();

/** Returns what takes it back. */
export function askBeforeSignOut(question: Question): () => void {
  questions.add(question);
  return () => questions.delete(question);
}

export async function maySignOut(): Promise<boolean> {
  for (const ask of questions) {
    if (!(await ask())) return false;
  }
  return true;
}
