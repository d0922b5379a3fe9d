/** What somebody says should happen to tickets, read by plain rules: for whoever has no AI engine to ask. */
export type { AskRecord } from '../asks/ask-record.ts';
export { plainWords, planByRules } from '../asks/by-rules.ts';
export { inEnglish } from '../asks/in-english.ts';
