/**
 * What comes with the first page, in few files. The libraries are most of it and change seldom, so browsers keep them
 * over a new version of the app. People who join a board on their phones load what their page needs, and then the board,
 * but not the app around it.
 */
import { resolve } from 'node:path';
import type { Rolldown } from 'vite';

type Graph = { getModuleInfo: (id: string) => Rolldown.ModuleInfo | null };

/** Modules that come without being asked for. */
const FIRST: '$initial'[] = ['$initial'];

/** These begin a page as soon as they are there, so each stays in a file of its own. */
const STARTS = ['web/index.html', 'web/join.html', 'web/shell/entry.tsx', 'web/boards/joining/start.tsx'];
const starts = new Set(STARTS.map((path) => resolve(path)));
const isNoStart = (id: string) => !starts.has(id);

/** The part of the first modules that a page needs, in a file of that name. */
function neededBy(page: string, name: string) {
  const known = new WeakMap<Rolldown.ModuleInfo, ReadonlySet<string>>();
  return {
    name: (id: string, graph: Graph): string | null => {
      const first = graph.getModuleInfo(resolve(page));
      if (!first) return null;
      const modules = known.get(first) ?? modulesFrom(first.id, graph);
      known.set(first, modules);
      return modules.has(id) ? name : null;
    },
    test: isNoStart,
    tags: FIRST,
  };
}

function modulesFrom(first: string, graph: Graph): ReadonlySet<string> {
  const found = new Set([first]);
  // A set also goes through what is added on the way.
  for (const id of found) for (const next of graph.getModuleInfo(id)?.importedIds ?? []) found.add(next);
  return found;
}

export const firstFiles = [
  { name: 'libraries', test: /node_modules[\\/](react|scheduler|@tanstack)/, tags: FIRST },
  neededBy('web/join.html', 'start'),
  neededBy('web/boards/screen/board-view.tsx', 'controls'),
  { name: 'app', test: isNoStart, tags: FIRST },
];
