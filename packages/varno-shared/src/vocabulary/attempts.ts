/** What a request carries that makes something, so that it becomes one thing however often the answer gets lost. */
export type Attempt = {
  /** The same with every attempt. */
  clientKey: string;
  /** The keys of attempts in other words whose answers never came: this one takes their place. */
  insteadOf: string[];
};

export const MOST_ATTEMPTS = 200;
