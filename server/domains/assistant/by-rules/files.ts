/** What people ask about files, answered without an AI engine: finding them by their words, and what the buttons beside them ask. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupArgs, LookupData } from '#shared/rules/sibbo-lookups.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { answer, found, lookInto } from './plain-answers.ts';

type FoundFile = LookupData<'files.search'>['hits'][number];

/** Words that no file is found by. */
const ASKING = new Set(
  `a all an and any anybody anyone as at by can could did do does ever file files find for from get give had has have he her his how i in
   is it its look me my of on or our photo photographed picture please s search see send sent she show some somebody someone that the their them
   there they this to us was we were what when where which who whose with you your`.split(/\s+/),
);

const meantWords = (said: string): string =>
  (said.match(/[\p{L}\p{N}\p{M}]+/gu) ?? []).filter((word) => !ASKING.has(word.toLowerCase())).join(' ');

/** Whether somebody looks for a file, rather than for a ticket. */
const ABOUT_FILES =
  /\b(?:files?|photos?|photographed|pictures?|documents?|pdfs?|scans?|guarantee|warranty|certificate|manual|contract|drawing|plan)\b/;

const fileSearch = (words: string): { tool: 'files.search'; args: LookupArgs<'files.search'> } => ({
  tool: 'files.search',
  args: { words, from: null, to: null, place: null, sort: null, way: null, clientId: null, limit: 5 },
});

/** Nothing where the words are about something else. */
export function aboutFiles(input: AgentEngineInput, said: string): object | undefined {
  const files = found(input, 'files.search');
  const [first] = input.rounds[0]?.lookups ?? [];
  // A button beside this very file has asked.
  if (first?.tool === 'files.search' && first.args.fileId !== undefined) {
    return withFile(input, files?.data.hits[0], said);
  }
  const words = meantWords(said).slice(0, limits.subject);
  if (!input.abilities.files || !ABOUT_FILES.test(said) || words === '') return undefined;
  if (files === undefined) return lookInto(fileSearch(words));
  if (!files) return undefined;
  return answer(files.data.hits.length > 0 ? 'These files have your words.' : '', { cards: [files.id] });
}

function withFile({ focus }: AgentEngineInput, file: FoundFile | undefined, said: string): object {
  if (!file) return answer('That file can’t be opened any more.', { mood: 'unsure' });
  const { fileId, place, name, client, who } = file;
  const which = { fileId, place };
  const title = name.replace(/(.)\.[^.]*$/, '$1');
  // In team chat a colleague has sent it.
  const hello = place === 'email' && who && !who.includes('@') ? `Hello ${who.split(' ')[0]},` : 'Hello,';
  if (said.endsWith('in halvo crm')) {
    return client
      ? answer('', { proposals: [{ kind: 'file.to_crm', payload: { file: which, clientId: client.id } }] })
      : answer('I don’t know whose file that is. Choose the client on its ticket first.', { mood: 'unsure' });
  }
  if (said.endsWith('to my reply')) {
    const ticketId = focus.ticketId ?? file.ticketId;
    if (!ticketId) return answer('Open the ticket first, and ask me there.', { mood: 'unsure' });
    const body = `${hello}\n\nHere is “${title}”, as an attachment.`;
    return answer('', {
      invented: true,
      proposals: [{ kind: 'file.reply', payload: { file: which, ticketId, body, then: 'waiting' } }],
    });
  }
  const to = receiverOf(file, focus.ticketId);
  if (!to) {
    return answer('No customer has this file yet. Open their ticket, and ask me there.', { mood: 'unsure' });
  }
  const body = `${hello}\n\nHere is “${title}” once more, as an attachment.`;
  return answer('', {
    invented: true,
    proposals: [{ kind: 'file.send', payload: { file: which, to, subject: title, body, mailboxId: null } }],
  });
}

/** What lies in the CRM or in team chat went to nobody from here. */
function receiverOf({ place, client }: FoundFile, openTicketId: string | null): object | null {
  if (place === 'email') return { kind: 'original' };
  if (place === 'crm' && client) return { kind: 'crm_client', clientId: client.id };
  return openTicketId === null ? null : { kind: 'ticket_customer', ticketId: openTicketId };
}
