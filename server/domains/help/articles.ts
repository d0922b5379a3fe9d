/**
 * The help articles, one file each in `articles/`, named by its slug:
 *
 *     title: Answer a customer
 *     summary: One or two sentences.
 *     asks: other words for the same thing, for those who ask in their own
 *     videos: t18
 *
 *     The article, in help text. `shot: reply-to-ticket` places a picture with its steps.
 *
 * `articles/de/` and `articles/ar/` have the same in other languages, without the films. What is missing there is read in English.
 */
import { globSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { type Fit, wordSearch } from '#server/domains/qimo/public/word-search.ts';
import { forHelpLanguages, type HelpLanguage } from './languages.ts';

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

const readFolder = (language: HelpLanguage): Article[] =>
  globSync(join(folder, language === 'en' ? '*.md' : `${language}/*.md`))
    .toSorted()
    .map((file) => readArticle(basename(file, '.md'), readFileSync(file, 'utf8')));

const english = readFolder('en');

function openShelf(language: HelpLanguage) {
  const own = new Map(readFolder(language).map((article) => [article.slug, article]));
  const articles = english.map((article): Article => {
    const { videoIds, shotIds } = article;
    return { ...(own.get(article.slug) ?? article), videoIds, shotIds };
  });
  const search = wordSearch(
    articles,
    ({ title, summary, asks, body }) => [
      [title, 4],
      [asks, 4],
      [summary, 3],
      [body, 2],
    ],
    language,
  );
  return { articles, bySlug: new Map(articles.map((article) => [article.slug, article])), search };
}

const shelves = forHelpLanguages(openShelf);

export const articlesIn = (language: HelpLanguage): readonly Article[] => shelves[language].articles;

export const articleOf = (slug: string, language: HelpLanguage = 'en'): Article | undefined =>
  shelves[language].bySlug.get(slug);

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

/** The articles that fit what somebody asks, the best one first. Many ask in English whatever their own language is. */
export function searchArticles(question: string, language: HelpLanguage = 'en'): Fit<Article>[] {
  const found = shelves[language].search(question);
  if (language === 'en') return found;
  const other = shelves.en.search(question);
  return (found[0]?.fit ?? 0) >= (other[0]?.fit ?? 0)
    ? found
    : other.map(({ entry, fit }) => ({ entry: articleOf(entry.slug, language) ?? entry, fit }));
}
