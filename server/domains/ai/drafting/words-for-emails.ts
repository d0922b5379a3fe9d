/** Small texts around e-mails: a subject, and the words of a signature. */
import { z } from 'zod';
import { get, sql } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { needQimo } from '#server/domains/qimo/public/access.ts';
import { askEngine } from '#server/domains/qimo/public/engine.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import { suggestSubjectRule } from '#shared/rules/emails.ts';
import { answeredBy } from '#shared/rules/engine.ts';
import { text } from '#shared/rules/form.ts';
import {
  type SignatureEngineAnswer,
  type SignatureEngineRequest,
  signatureEngineAnswer,
  signatureEngineRequest,
  suggestSignatureRule,
} from '#shared/rules/signatures.ts';
import { EMAIL_LIMITS } from '#shared/vocabulary/emails.ts';
import { DEFAULT_DISCLAIMER } from '#shared/vocabulary/signatures.ts';
import { sentencesOf } from './fitting-replies.ts';

/**
 * The same 6000 to which the route cuts the text before asking, so a long email is shortened and
 * not refused here.
 */
const inputRule = z.object({ text: text(1, 6000) });
const replyRule = z.looseObject({ subject: text(1, EMAIL_LIMITS.subject), ...answeredBy });

const subjectTask = engineTask<z.output<typeof inputRule>, z.output<typeof replyRule>>({
  name: 'subject',
  instructions: `You name the subject of an e-mail that somebody is about to send: what it is about, in its own language, in at most
eight words, without a full stop and without "Re:".
Answer with {"subject": "…"}.`,
  input: inputRule,
  reply: replyRule,
  sample: ({ text }) => ({ subject: plainSubject(text) }),
});

/** The first sentence that is no greeting, as far as it fits into a line. */
function plainSubject(text: string): string {
  const sentences = sentencesOf(text);
  // A greeting shows itself by its comma or by its length: `Hello Helen,` has 12 characters and
  // fails on both counts. If no sentence is left, the whole text serves.
  const telling = sentences.find((sentence) => !sentence.endsWith(',') && sentence.length > 12) ?? text;
  // Closing stops go before the words are counted; a question mark stays, as it belongs to the
  // meaning.
  const words = telling.replace(/[.!。]+$/, '').split(/\s+/);
  // Ten words at most, then 80 characters. With eleven words the first ten stay and `…` shows that
  // more followed. The cut by characters may fall inside a pair, hence `toWellFormed`.
  const short = words.slice(0, 10).join(' ').slice(0, 80).toWellFormed();
  return words.length > 10 ? `${short}…` : short;
}

const signatureTask = engineTask<SignatureEngineRequest, SignatureEngineAnswer>({
  name: 'signature',
  instructions: `You write the words of an e-mail signature, in the language of the title or else of the business's name.
"title": the person's job title, neatly written, or null where none is given. "tagline": one short line about what the business
does, only where its name or website tells, or else null. "disclaimer": where it is wanted, a notice of one to three sentences that
the e-mail is confidential, or else null. Invent no facts.
Answer with {"title", "tagline", "disclaimer"}.`,
  input: signatureEngineRequest,
  reply: signatureEngineAnswer,
  // Gives the title back as it was typed and builds the line from the business's name alone, so
  // nothing is made up. A name of 160 characters makes a line of 177, within the 200.
  sample: ({ person: { title }, business: { name }, disclaimer }) => ({
    title,
    tagline: `${name}, at your service`.slice(0, 200),
    disclaimer: disclaimer ? DEFAULT_DISCLAIMER : null,
  }),
});

export const emailWordRoutes = [
  route(
    'POST',
    '/emails/suggest-subject',
    { can: 'ticket.work', body: suggestSubjectRule },
    async ({ member, body }) => {
      // Stands before the question, so that a refusal here keeps the text from going to the
      // engine.
      needQimo(member);
      const { subject } = await askEngine(
        subjectTask,
        { text: body.text.slice(0, 6000).toWellFormed() },
        member.organizationId,
      );
      // A subject is one line: line breaks and runs of spaces from the engine become single
      // spaces.
      return { subject: subject.replace(/\s+/g, ' ').trim() };
    },
  ),
  route(
    'POST',
    '/ketto-ai/signature',
    { can: 'ticket.work', body: suggestSignatureRule },
    async ({ member, body: { name, title, website, disclaimer } }) => {
      needQimo(member);
      const business = get<{ name: string }>(
        sql`select name from organizations where id = ${member.organizationId}`,
      );
      // Where the organization is not found or its name is empty, the person's name stands in for
      // the business. A name that is there is cut to 160 characters first.
      const record = {
        version: 1 as const,
        person: { name, title },
        business: { name: business?.name.slice(0, 160) || name, website },
        disclaimer,
      };
      const answer = await askEngine(signatureTask, record, member.organizationId);
      // The fields are picked one by one, so nothing else from the engine's answer goes out.
      // `sample` tells whether plain rules wrote the words. Nothing is stored here; the caller
      // gets a suggestion.
      return {
        title: answer.title,
        tagline: answer.tagline,
        disclaimer: answer.disclaimer,
        sample: answer.engine.demo,
      };
    },
  ),
];
