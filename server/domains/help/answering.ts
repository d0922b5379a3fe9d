/** How Fenwa, the help assistant, finds an answer in the articles. */
import { z } from 'zod';
import { askEngine } from '#server/domains/qimo/public/engine.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import { type HelpAnswer, helpAnswerRule } from '#shared/rules/help.ts';
import { searchArticles } from './articles.ts';
import { HELP_LANGUAGES, type HelpLanguage } from './languages.ts';

export type Asked = {
  question: string;
  /** Of whoever asks. */
  language: HelpLanguage;
  /** Oldest first. */
  earlier: readonly { role: 'person' | 'assistant'; text: string }[];
  /** The person said that the answer before did not work. */
  again: boolean;
  /** The articles of such answers. */
  failed: readonly string[];
};

/** What the assistant says, with the slugs and ids of what goes with it. */
export type Found = Pick<HelpAnswer, 'text' | 'cited' | 'shots' | 'route'>;

const record = z.object({
  question: z.string(),
  language: z.enum(HELP_LANGUAGES),
  earlier: z.array(z.object({ role: z.enum(['person', 'assistant']), text: z.string() })),
  again: z.boolean(),
  articles: z.array(
    z.object({
      slug: z.string(),
      title: z.string(),
      text: z.string(),
      shots: z.array(z.string()),
      /** How well its words fit the question, from 0 to 1. */
      fit: z.number(),
    }),
  ),
});
type HelpRecord = z.output<typeof record>;

const helpTask = engineTask({
  name: 'help',
  instructions: [
    'You are Fenwa, the help assistant of the app Halvo Varno. Answer the question in its own language and from "articles"',
    'alone, as short numbered steps with the names of buttons in **bold**, exactly as the articles write them. Never invent',
    'a button or a feature. With "again", find another way than before.',
    'Answer {"text", "cited": [slugs used, at most 3], "shots": [ids, at most 2], "helped": "answered" | "unsure" | "none",',
    '"route": "self" | "team"}. Choose "team" when the articles do not answer it, or when a person has to look.',
  ].join(' '),
  input: record,
  reply: helpAnswerRule,
  sample: byWords,
});

const MOST_ARTICLES = 5;
/** Of the best one's fit. */
const NEARLY = 0.75;
const MOST_EARLIER = 10;

export async function findAnswer({ question, language, earlier, again, failed }: Asked): Promise<Found> {
  const fitting = searchArticles(question, language);
  // Who has tried the best one gets another that fits nearly as well, or none.
  const least = again ? (fitting[0]?.fit ?? 0) * NEARLY : 0;
  const given: HelpRecord = {
    question,
    language,
    earlier: earlier.slice(-MOST_EARLIER).map(({ role, text }) => ({ role, text })),
    again,
    articles: fitting
      .filter(({ entry, fit }) => fit >= least && !failed.includes(entry.slug))
      .slice(0, MOST_ARTICLES)
      .map(({ entry: { slug, title, body, shotIds }, fit }) => ({
        slug,
        title,
        text: body,
        shots: shotIds,
        fit,
      })),
  };
  try {
    return await askEngine(helpTask, given, null);
  } catch {
    // There is none, or it has said in the server's log what was wrong. The articles are there all the same.
    return byWords(given);
  }
}

/** Below it, what was found is about something else. */
const LEAST_FIT = 0.34;

/** What Fenwa says without an engine. */
const SAYINGS: Record<HelpLanguage, Record<'otherWay' | 'noOtherWay' | 'nothing', string>> = {
  en: {
    otherWay: 'Let us try it another way.',
    noOtherWay: 'I have no other way to offer. A person can look at it with you.',
    nothing: 'I found nothing about that in our help. Try other words, or let a person look at it with you.',
  },
  de: {
    otherWay: 'Versuchen wir es anders.',
    noOtherWay: 'Einen anderen Weg kenne ich nicht. Ein Mensch kann es sich mit Ihnen ansehen.',
    nothing:
      'Dazu habe ich in unserer Hilfe nichts gefunden. Versuchen Sie es mit anderen Worten, oder lassen Sie es sich von einem Menschen zeigen.',
  },
  ar: {
    otherWay: 'لنجرّب طريقة أخرى.',
    noOtherWay: 'ليس لديّ طريقة أخرى أقترحها. يمكن لشخص أن ينظر في الأمر معكم.',
    nothing: 'لم أجد شيئًا عن ذلك في مساعدتنا. جرّبوا كلمات أخرى، أو دعوا شخصًا ينظر في الأمر معكم.',
  },
};

/** Without an engine: the beginning of the article whose words fit best. */
function byWords({ again, articles, language }: HelpRecord): Found & { helped: HelpAnswer['helped'] } {
  const [best] = articles;
  const sayings = SAYINGS[language];
  if (!best || best.fit < LEAST_FIT) {
    const text = again ? sayings.noOtherWay : sayings.nothing;
    return { text, cited: [], shots: [], route: 'team', helped: 'none' };
  }
  const cited = articles.filter(({ fit }) => fit >= best.fit * NEARLY).map(({ slug }) => slug);
  const shots = best.shots.slice(0, 1);
  return {
    text: [again ? sayings.otherWay : '', opening(best.text)].filter(Boolean).join('\n\n'),
    cited: cited.slice(0, 3),
    shots,
    // Who has tried already may want somebody to look.
    route: again ? 'team' : 'self',
    helped: 'answered',
  };
}

/** Up to the first heading, without the places of pictures: those go with the answer themselves. */
const opening = (text: string): string =>
  (text.split(/^##/m)[0] ?? '').replaceAll(/^shot: .*\n+/gm, '').trim();
