/** Whether an e-mail address stands anywhere in the text. However long that is, it is read once. */
export const hasEmailAddress = (text: string): boolean => /[^\s@<>()]@[^\s@<>()]+\.[a-z]{2}/i.test(text);
