/** What people ask about files, answered without an AI engine: finding them by their words, and what the buttons beside them ask. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupArgs, LookupData } from '#shared/rules/sibbo-lookups.ts';
import { letterLanguage, letterTo, sentence } from './letter-samples.ts';
import { answer, found, lookInto, unsure } from './plain-answers.ts';

type FoundFile = LookupData<'files.search'>['hits'][number];

/** Words that nothing is found by. */
const ASKING = new Set(
  `a about all an and any anybody anyone are as at be by can copy could did do does email emails ever everything file files find for from get give had
   has have he her his how i in is it its know latest last look make me message my need of on one open or our out please photo photographed picture s
   search see send sent she show some somebody someone tell that the their them there these they thing this those ticket tickets to us want was we were
   what when where which who whose will with write you your
   alle am an auf bild bilder bitte das datei dateien dem den der des die dokument dokumente ein eine einen einer es finde finden foto fotos für gibt
   habe haben hat hast ich ihr im ist kann kannst können letzte letzten mein meine mich mir mit nach oder sind such suche uns unser unsere und vom
   von wann welche welcher welches wer wie wir wo zeig zeige zu zum zur
   ابحث أو أين إلى الصورة الملف صورة ملف على عن في كل لنا لي ما مع من هذا هذه هل هو هي`.split(/\s+/),
);

/**
 * “Do you have the guarantee for Oakfield?” leaves “guarantee Oakfield”. Words are compared in
 * small letters but kept as they were written. An apostrophe splits a word, which is why a lone
 * “s” is in the list.
 */
export const meantWords = (said: string): string =>
  (said.match(/[\p{L}\p{N}\p{M}]+/gu) ?? []).filter((word) => !ASKING.has(word.toLowerCase())).join(' ');

/**
 * Kept as a piece of pattern, since two expressions are built from it: one finds such a word
 * within a sentence, the other tests a single word.
 */
const FILE =
  'files?|photos?|photographed|pictures?|documents?|pdfs?|scans?|guarantees?|warrant(?:y|ies)|certificates?|manuals?|contracts?|drawings?|plans?';
/** Whether somebody looks for a file, rather than for a ticket. */
const ABOUT_FILES = new RegExp(String.raw`\b(?:${FILE})\b`);
/**
 * Anchored at both ends, so “plans” is a file word and “planned” is not. It has no `g` flag, as
 * `test` would then remember its position from one call to the next.
 */
const ONE_FILE = new RegExp(`^(?:${FILE})$`, 'i');
export const isFileWord = (word: string): boolean => ONE_FILE.test(word);

const LONGEST_SEARCH = 120;

/**
 * Every filter is null, so the words alone decide. It sets no `fileId`, and by that
 * `aboutPressedFile` tells such a search from a pressed button.
 */
export const fileSearch = (words: string): { tool: 'files.search'; args: LookupArgs<'files.search'> } => ({
  tool: 'files.search',
  args: { words, from: null, to: null, place: null, sort: null, way: null, clientId: null, limit: 5 },
});

/** The button beside a file has named it by its id. */
export function aboutPressedFile(input: AgentEngineInput, said: string): object | undefined {
  // A pressed button shows in the very first look-up: a file search that has a `fileId`. With
  // anything else there, the question is left to other rules.
  const [first] = input.rounds[0]?.lookups ?? [];
  if (first?.tool !== 'files.search' || first.args.fileId === undefined) return undefined;
  // A refused or empty search passes undefined on, and `withFile` then says that the file can't be
  // opened.
  return withFile(input, found(input, 'files.search')?.data.hits[0], said);
}

/** Nothing where the words are about something else. Where no file has them, a ticket may. */
export function aboutFiles(input: AgentEngineInput, said: string): object | undefined {
  const files = found(input, 'files.search');
  // Trimmed after the cut, as that may end on a space.
  const words = meantWords(said).slice(0, LONGEST_SEARCH).trim();
  // “Find the file” names a file but leaves no word to search by, so it is not answered here.
  // `ABOUT_FILES` minds capitals, so `said` has to come in small letters.
  if (!input.abilities.files || !ABOUT_FILES.test(said) || words === '') return undefined;
  if (files === undefined) return lookInto(fileSearch(words));
  // Null means that the search was refused. That is not the same as no hits, so nothing is said
  // about files.
  if (!files) return undefined;
  if (files.data.hits.length > 0) return answer('These files have your words.', { cards: [files.id] });
  const tickets = found(input, 'tickets.search');
  // This second search is made only after the first one came back without hits, and takes the same
  // words.
  if (tickets === undefined) {
    return lookInto({ tool: 'tickets.search', args: { view: 'all', words, clientId: null, limit: 10 } });
  }
  // Where the tickets have nothing either, or were refused, the card of the empty file search
  // stands alone.
  return tickets && tickets.data.tickets.length > 0
    ? answer('No file has these words. These tickets do.', { cards: [tickets.id] })
    : answer('', { cards: [files.id] });
}

/**
 * The end of `said` chooses between three cards: put the file into the CRM, add it to a reply, or,
 * with any other ending, send it again.
 */
function withFile(
  { focus, language: asked }: AgentEngineInput,
  file: FoundFile | undefined,
  said: string,
): object {
  if (!file) return unsure('That file can’t be opened any more.');
  const { fileId, place, name, client, who } = file;
  const which = { fileId, place };
  // Only the last ending goes: “plan.v2.pdf” becomes “plan.v2”. A name that merely begins with a
  // dot stays whole, as one character must stand before the dot.
  const title = name.replace(/(.)\.[^.]*$/, '$1');
  // In team chat a colleague has sent it.
  const customer = place === 'email' ? who : null;
  const language = letterLanguage(asked);
  const letter = (key: 'file' | 'fileAgain') =>
    letterTo(customer, sentence(language, key, { title }), language);
  if (said.endsWith('in halvo crm')) {
    return client
      ? answer('', { proposals: [{ kind: 'file.to_crm', payload: { file: which, clientId: client.id } }] })
      : unsure('I don’t know whose file that is. Choose the client on its ticket first.');
  }
  if (said.endsWith('to my reply')) {
    // The ticket that is open goes before the one the file came with.
    const ticketId = focus.ticketId ?? file.ticketId;
    if (!ticketId) return unsure('Open the ticket, and ask me there.');
    const body = letter('file');
    return answer('', {
      invented: true,
      proposals: [{ kind: 'file.reply', payload: { file: which, ticketId, body, then: 'waiting' } }],
    });
  }
  const to = receiverOf(file, focus.ticketId);
  if (!to) {
    return unsure('No customer has this file yet. Open their ticket, and ask me there.');
  }
  const body = letter('fileAgain');
  return answer('', {
    invented: true,
    proposals: [{ kind: 'file.send', payload: { file: which, to, subject: title, body, mailboxId: null } }],
  });
}

/** What lies in the CRM or in team chat went to nobody from here. */
function receiverOf({ place, client }: FoundFile, openTicketId: string | null): object | null {
  // The order counts: a file from an email goes back to its original receiver even while another
  // ticket is open. A CRM file without a client falls through to the open ticket.
  if (place === 'email') return { kind: 'original' };
  if (place === 'crm' && client) return { kind: 'crm_client', clientId: client.id };
  return openTicketId === null ? null : { kind: 'ticket_customer', ticketId: openTicketId };
}
