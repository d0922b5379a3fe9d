import type { TableChanges } from './database.ts';
import type { Route } from './routes.ts';

/** One area of the server: a folder under `domains/` or `outside/`, listed in `domains/index.ts`. */
export type Domain = {
  name: string;
  /**
   * The changes to its tables, oldest first: `{ 'what the change brings': 'create table …' }`. A new one gets a new name
   * at the end. The database remembers the names, so neither a name nor its SQL is edited once it has landed.
   */
  tables?: TableChanges;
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
