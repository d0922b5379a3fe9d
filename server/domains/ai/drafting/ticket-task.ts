/** What the engine can be asked about one ticket, and what plain rules make of it where there is no engine. */
import { firstNameOf } from '#server/domains/people/public/members.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import {
  type QimoTaskEngineInput,
  type QimoTaskEngineReply,
  qimoTaskEngineInputRule,
  qimoTaskEngineReplyRule,
} from '#shared/rules/qimo-tasks.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { fittingReplies, LEAST_FIT, sentencesOf } from './fitting-replies.ts';

export const ticketTask = engineTask<QimoTaskEngineInput, QimoTaskEngineReply>({
  name: 'ticket',
  instructions: `You help a team to answer its customers by e-mail. The record holds one conversation, the oldest message first.
Do what "task" says, in the language of the customer for a reply and in that of the team's messages for all else:
summary: "title" is the matter in a few words, "text" where it stands in one or two sentences, "points" what was asked, promised
and agreed, with dates and amounts.
sort: "category" is the one of "categories" that fits, exactly as it is written there, or null; "priority" is low, normal, high
or urgent; "title" and "text" say why in one sentence.
draft_reply: "text" is the answer to the customer's last message, with a greeting and without a signature. It says what
"instruction" wants. Use "savedReplies" where one fits, and name it in "savedReply". "clientRecords" are facts about this client:
use only what answers their question. "profile" is what the team says of its business: let the words fit it. Invent nothing: no price, date, promise or fact that is not in the record; where one is
missing, leave a gap in [brackets] and name it in "points", as what has to be checked before sending. "confident" is false where a
person should rather write it: complaints, law, health, money that is in dispute. When the last message needs no answer, such as a
thank-you, "replyNeeded" is false and "text" says why in one sentence, unless "replyAnyway" is true.
Answer with {"task", "title", "text", "points": [], "category": null, "priority": null, "savedReply": null, "confident",
"replyNeeded"}.`,
  input: qimoTaskEngineInputRule,
  reply: qimoTaskEngineReplyRule,
  // The neutral fields come first and the rules for the task replace some of them. No rule sets
  // `confident`, so a draft made without an engine is never marked as sure. `plainly` stands
  // further down, which works because it is read only when a sample is asked for.
  sample: (record) => ({
    task: record.task,
    title: record.subject,
    text: '',
    points: [],
    category: null,
    priority: null,
    savedReply: null,
    confident: false,
    replyNeeded: true,
    ...plainly[record.task](record),
  }),
});

/**
 * The sentences of the customer's latest message, even where the team wrote after it; none if the
 * customer wrote nothing.
 */
const lastWords = ({ messages }: QimoTaskEngineInput): string[] =>
  sentencesOf(messages.findLast(({ from }) => from === 'customer')?.text ?? '');

const plainly: Record<
  QimoTaskEngineInput['task'],
  (record: QimoTaskEngineInput) => Partial<QimoTaskEngineReply>
> = {
  // Questions, dates and amounts are what it is about.
  summary: (record) => {
    // Sentences of 15 characters or fewer, such as greetings and thanks, are left out, as are
    // those above 300.
    const sentences = record.messages
      .filter(({ from }) => from === 'customer')
      .flatMap(({ text }) => sentencesOf(text))
      .filter(({ length }) => length > 15 && length <= 300);
    // If no sentence has a question mark or a digit, all that were kept count instead. Repeats are
    // dropped and the last five stay, still in the order they were written: of seven, the third to
    // the seventh.
    const telling = sentences.filter((sentence) => /[?？؟]|\d/.test(sentence));
    return { points: [...new Set(telling.length > 0 ? telling : sentences)].slice(-5) };
  },
  sort: (record) => {
    // A category has only a name, so that is given as the text too and the search for saved
    // replies can serve here as well.
    const categories = record.categories.map((name) => ({ name, text: name }));
    // Only the first message is read, as it says what the ticket is about; the urgent words below
    // are looked for in the subject and the customer's latest message.
    const sentences = [
      record.subject,
      ...record.messages.slice(0, 1).flatMap(({ text }) => sentencesOf(text)),
    ];
    const [best] = fittingReplies(categories, sentences);
    // Whole words only, in any case: `URGENT` counts, `urgently` does not. Without one the
    // priority stays null, so nothing is claimed about it.
    const isUrgent = /\b(?:urgent|emergency|asap|immediately)\b/i.test(
      [record.subject, ...lastWords(record)].join(' '),
    );
    const priority: Priority | null = isUrgent ? 'urgent' : null;
    // Half the fit that a saved reply needs is enough, so 0.2: a wrong category weighs less than a
    // wrong answer in a draft.
    return { category: best && best.fit >= LEAST_FIT / 2 ? best.reply.name : null, priority };
  },
  draft_reply: (record) => {
    const { instruction, savedReplies, customer } = record;
    const greeting = customer ? `Hello ${firstNameOf(customer)},` : 'Hello,';
    // Whoever says what to answer gets that, and nothing in its place.
    if (instruction) return { text: `${greeting}\n\n${asSentence(instruction)}` };
    // A saved reply is taken word for word, without the greeting, from a fit of 0.4. Below that
    // the draft only thanks the customer and leaves a visible gap to fill.
    const [best] = fittingReplies(savedReplies, [record.subject, ...lastWords(record)]);
    if (best && best.fit >= LEAST_FIT) return { text: best.reply.text, savedReply: best.reply.name };
    return { text: `${greeting}\n\nThank you for your email. […]` };
  },
};

/**
 * Adds a full stop only after a letter or a digit: `it comes tomorrow` becomes `It comes
 * tomorrow.`, while `see you!` keeps its own ending.
 */
const asSentence = (words: string): string =>
  `${words.charAt(0).toUpperCase()}${words.slice(1)}${/[\p{L}\p{N}]$/u.test(words) ? '.' : ''}`;
