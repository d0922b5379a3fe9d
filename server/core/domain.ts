import type { Route } from './routes.ts';

/** One area of the server: a folder under `domains/` or `outside/`, listed in `domains/index.ts`. */
export type Domain = {
  name: string;
  /** The SQL of each change to its tables, oldest first. A change that has landed is never edited. */
  tables?: readonly string[];
  routes?: readonly Route[];
  /** Begins what runs by itself (timers, connections) and returns what ends it. */
  start?: () => () => void;
  /** Resolves once nothing is underway that should not be cut off. The server waits a moment for it when it stops. */
  settled?: () => Promise<void>;
  /** Writes its demo data, after the areas listed before it. */
  demo?: () => void;
  /** Adds the files of its demo data, once all of that is written. */
  demoFiles?: () => Promise<void>;
};
