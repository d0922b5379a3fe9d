const LENGTH = 60;

/** The beginning of a text that waits for its time, on one line. */
export function scheduledPreview(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > LENGTH ? `${line.slice(0, LENGTH).toWellFormed()}…` : line;
}
