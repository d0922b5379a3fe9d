/**
 * Reads what a device or a tab has kept as JSON. It may be of another version of the app, or broken: who reads it makes sure of
 * what it relies on.
 */

/** Empty where there is none. */
export function keptRecord<Kept extends object>(text: string | null): Partial<Kept> {
  const kept = parsed(text);
  return typeof kept === 'object' && kept !== null && !Array.isArray(kept) ? kept : {};
}

/** Empty where there is none. */
export function keptList(text: string | null): unknown[] {
  const kept = parsed(text);
  return Array.isArray(kept) ? kept : [];
}

export const keptTexts = (text: string | null): string[] =>
  keptList(text).filter((one) => typeof one === 'string');

function parsed(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}
