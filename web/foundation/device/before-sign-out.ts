import { sleep } from '../sleep.ts';

/** Whoever keeps something on this device that signing out would lose asks the person first. Answers whether they go all the same. */
type Question = () => Promise<boolean>;

const questions = new Set<Question>();

/** Those who ask come a moment after what can be pressed. One that cannot be fetched keeps nobody signed in. */
const COMING_WITHIN_MS = 5000;
const { promise: untilAllAreThere, resolve } = Promise.withResolvers<void>();
export const tellAllAreThere = resolve;

/** Returns what takes it back. */
export function askBeforeSignOut(question: Question): () => void {
  questions.add(question);
  return () => questions.delete(question);
}

export async function maySignOut(): Promise<boolean> {
  await Promise.race([untilAllAreThere, sleep(COMING_WITHIN_MS)]);
  for (const ask of questions) {
    if (!(await ask())) return false;
  }
  return true;
}
