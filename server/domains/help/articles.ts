/**
 * The help articles, one file each in `articles/`, named by its slug:
 *
 *     title: Answer a customer
 *     summary: One or two sentences.
 *     asks: other words for the same thing, for those who ask in their own
 *     videos: t18
 *
 *     The article, in help text. `shot: reply-to-ticket` places a picture with its steps.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { wordSearch } from '#server/domains/qimo/public/word-search.ts';

type Article = {
  slug: string;
  title: string;
  summary: string;
  asks: string;
  body: string;
  videoIds: string[];
  shotIds: string[];
};

const folder = join(import.meta.dirname, 'articles');

export const articles: readonly Article[] = readdirSync(folder)
  .filter((name) => name.endsWith('.md'))
  .toSorted()
  .map((name) => readArticle(name.replace('.md', ''), readFileSync(join(folder, name), 'utf8')));

const bySlug = new Map(articles.map((article) => [article.slug, article]));
export const articleOf = (slug: string): Article | undefined => bySlug.get(slug);

function readArticle(slug: string, text: string): Article {
  const end = text.indexOf('\n\n');
  const facts = new Map(
    text
      .slice(0, end)
      .split('\n')
      .map((line) => [line.slice(0, line.indexOf(': ')), line.slice(line.indexOf(': ') + 2)]),
  );
  const body = text.slice(end).trim();
  return {
    slug,
    title: facts.get('title') ?? '',
    summary: facts.get('summary') ?? '',
    asks: facts.get('asks') ?? '',
    body,
    videoIds: facts.get('videos')?.split(' ') ?? [],
    shotIds: [...body.matchAll(/^shot: (\S+)$/gm)].map(([, id = '']) => id),
  };
}

/** The articles that fit what somebody asks, the best one first. */
export const searchArticles = wordSearch(articles, ({ title, summary, asks, body }) => [
  [title, 4],
  [asks, 4],
  [summary, 3],
  [body, 2],
]);
