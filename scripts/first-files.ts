/**
 * What comes with the first page, in few files. The libraries are most of it and change seldom, so browsers keep them
 * over a new version of the app. People who join a board or a presentation on their phones load what their page needs,
 * and then the board or the slides, but not the app around it; visitors of a website load its chat and nothing else.
 */
import { dirname, resolve } from 'node:path';
import type { Rolldown } from 'vite';

type Graph = { getModuleInfo: (id: string) => Rolldown.ModuleInfo | null };

/** Modules that come without being asked for. */
const FIRST: '$initial'[] = ['$initial'];

/** These begin a page as soon as they are there, so each stays in a file of its own. */
const STARTS = [
  'web/index.html',
  'web/join.html',
  'web/visitors.html',
  'web/help.html',
  'web/shell/entry.tsx',
  'web/shell/joining/start.tsx',
  'web/visitors/start.tsx',
  'web/help/visitors-page/start.tsx',
];
const starts = new Set(STARTS.map((path) => resolve(path)));
const isNoStart = (id: string) => !starts.has(id);

const known = new WeakMap<Rolldown.ModuleInfo, ReadonlySet<string>>();

function isNeededBy(page: string, id: string, graph: Graph): boolean {
  const first = graph.getModuleInfo(resolve(page));
  if (!first) return false;
  const modules = known.get(first) ?? modulesFrom(first.id, graph);
  known.set(first, modules);
  return modules.has(id);
}

const fileWith = (name: string, holds: (id: string, graph: Graph) => boolean) => ({
  name: (id: string, graph: Graph): string | null => (holds(id, graph) ? name : null),
  // What the bundler calls it in its reports.
  debugName: name,
  test: isNoStart,
});

/** The same of the first modules alone. */
const firstFileWith = (...file: Parameters<typeof fileWith>) => ({ ...fileWith(...file), tags: FIRST });

/** The part of the first modules that a page needs, in a file of that name. */
const neededBy = (page: string, name: string) =>
  firstFileWith(name, (id, graph) => isNeededBy(page, id, graph) && !isForVisitorsOnly(id, graph));

/**
 * These stay out of the app's files: or its visitors would load those, and people at work theirs. Not icons: a later page of the
 * app that has the same one would take it, and visitors would load that page.
 */
const isForVisitorsOnly = (id: string, graph: Graph) =>
  !id.includes('/lucide-react/') &&
  isNeededBy('web/visitors.html', id, graph) &&
  !['web/index.html', 'web/join.html'].some((page) => isNeededBy(page, id, graph));

/** What people at work need too. Else they would load the pages for joining along with it. */
const start = firstFileWith('start', (id, graph) =>
  ['web/index.html', 'web/join.html'].every((page) => isNeededBy(page, id, graph)),
);

/** What the pages of the website's chat and of help share: help would take all of it into its own file. */
const talk = firstFileWith(
  'talk',
  (id, graph) => isForVisitorsOnly(id, graph) && isNeededBy('web/help.html', id, graph),
);

/** For boards and help, which would take all of the app's own file along. */
const controls = firstFileWith(
  'controls',
  (id, graph) =>
    isNeededBy('web/index.html', id, graph) &&
    ['web/boards/screen/board-view.tsx', 'web/help.html'].some((page) => isNeededBy(page, id, graph)),
);

function modulesFrom(first: string, graph: Graph): ReadonlySet<string> {
  const found = new Set([first]);
  // A set also goes through what is added on the way.
  for (const id of found) for (const next of importsOf(id, graph)) found.add(next);
  return found;
}

const ICONS = '/lucide-react.mjs';

/** The icons' library leads from each page to all of them. A page needs those that it names. */
function importsOf(id: string, graph: Graph): string[] {
  const { code, importedIds = [] } = graph.getModuleInfo(id) ?? {};
  if (id.endsWith(ICONS)) return [];
  const library = importedIds.find((next) => next.endsWith(ICONS));
  if (!code || !library) return importedIds;
  const names = /import \{([^}]*)\} from "lucide-react"/.exec(code)?.[1] ?? '';
  iconFiles ??= readIconFiles(library, graph);
  return [
    ...importedIds,
    ...names.split(',').flatMap((name) => iconFiles?.get(name.trim().split(' ')[0] ?? '') ?? []),
  ];
}

let iconFiles: ReadonlyMap<string, string> | undefined;

function readIconFiles(library: string, graph: Graph): ReadonlyMap<string, string> {
  const lines = graph.getModuleInfo(library)?.code?.matchAll(/export \{(.*)\} from '(.*)'/g) ?? [];
  return new Map(
    [...lines].flatMap(([, names = '', path = '']) =>
      names
        .split(',')
        .map((name) => [name.replace('default as', '').trim(), resolve(dirname(library), path)]),
    ),
  );
}

/**
 * Pages that people open all day, each with what it shares with others in one file: asking for a file costs a slow
 * computer some milliseconds, however small it is. Guests of boards and presentations do not load it.
 */
const everyday = (name: string, pages: string[], count = 1) =>
  fileWith(
    name,
    (id, graph) =>
      pages.filter((page) => isNeededBy(page, id, graph)).length >= count &&
      !OTHERS.some((page) => isNeededBy(page, id, graph)),
  );
const OTHERS = [
  'web/index.html',
  'web/join.html',
  'web/visitors.html',
  'web/help.html',
  'web/boards/screen/board-view.tsx',
];

export const firstFiles = [
  { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/, tags: FIRST },
  { name: 'libraries', test: /node_modules[\\/](react|@tanstack)/, tags: FIRST },
  // Uploads need it, and the puzzle that visitors' browsers solve: among the former's files it would bring all of them along.
  { name: 'hashes', test: /node_modules[\\/]@noble/ },
  neededBy('web/visitors.html', 'basics'),
  start,
  controls,
  neededBy('web/index.html', 'app'),
  neededBy('web/join.html', 'joining'),
  talk,
  neededBy('web/help.html', 'help'),
  everyday('lists', ['web/work/my-work/my-work-page.tsx', 'web/tickets/inbox/inbox-page.tsx']),
  everyday(
    'messages',
    ['web/tickets/ticket/ticket-page.tsx', 'web/chat/conversation/conversation-screen.tsx'],
    2,
  ),
];
