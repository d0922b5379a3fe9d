/** POST /bug-reports */
export type SentBugReport = { id: string; number: number };
