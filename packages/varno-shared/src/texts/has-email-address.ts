/**
 * Whether an e-mail address stands anywhere in the text, also between the marks that people put around one. However long the text is,
 * it is read once.
 */
export const hasEmailAddress = (text: string): boolean =>
  /[^\s@<>()[\],;:"]@[^\s@<>()[\],;:"]+\.[a-z]{2}/i.test(text);
