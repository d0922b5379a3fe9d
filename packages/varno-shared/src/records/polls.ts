export type PollOption = {
  /** Its place among the answers, which a vote names. */
  id: number;
  text: string;
  votes: number;
  mine: boolean;
  /** In the order in which they came; nobody's in an anonymous poll. */
  voters: { name: string }[];
};

/** A question to a conversation, as it stands for its reader. */
export type Poll = {
  /** Rises with every change. */
  revision: number;
  question: string;
  options: PollOption[];
  /** How many voted at all. */
  people: number;
  multiple: boolean;
  anonymous: boolean;
  closed: boolean;
  can: { vote: boolean; close: boolean };
};

declare module './chat.ts' {
  interface MessageCards {
    poll: Poll;
  }
}
