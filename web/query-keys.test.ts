/** What no type can tell: that each fact about the query cache stands in its one place. */
import { expect, test } from 'vitest';

/**
 * The raw text of the sources, not their modules. Tests and testing helpers are left out, as they
 * may write keys and events of their own.
 */
const sources = Object.entries(
  import.meta.glob<string>('./**/*.{ts,tsx}', { query: '?raw', import: 'default', eager: true }),
).filter(([path]) => !/\.test\.tsx?$|\/testing\./.test(path));

const filesWith = (pattern: RegExp) =>
  sources.flatMap(([path, text]) => (pattern.test(text) ? path : [])).toSorted();

test('query keys stand in queries.ts alone, and there is one way to the query cache', () => {
  expect(filesWith(/\['varno',/).filter((path) => !path.endsWith('/queries.ts'))).toEqual([
    './foundation/live/stale-on.ts',
  ]);
  expect(filesWith(/\buseQueryClient\b|new QueryClient\(/)).toEqual(['./foundation/query-cache.ts']);
});

test('every live event that the server sends makes a query stale or has a listener', () => {
  const server = import.meta.glob<string>(['../server/**/*.ts', '!**/*.test.ts'], {
    query: '?raw',
    import: 'default',
    eager: true,
  });
  // Collects the literal type of each emit call, within one statement at most, since the pattern
  // stops at a semicolon.
  const sent = Object.values(server).flatMap((text) =>
    [...text.matchAll(/\bemit\([^;]*?\btype: '(\w+)'/g)].map(([, type]) => type),
  );
  // For 'ticket', either a ticket: entry inside a staleOn object or a comparison such as type ===
  // 'ticket' will do.
  const isHeard = (type = '') =>
    filesWith(new RegExp(`staleOn: {[^;]*?\\b${type}:|\\btype [!=]== '${type}'`)).length > 0;
  // Were the pattern to match nothing, the next check would pass on an empty list.
  expect(sent).toContain('ticket');
  expect(sent.filter((type) => !isHeard(type))).toEqual([]);
});
