/** Sentences about tickets, put as the rules for them know them. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { isFileWord } from './files.ts';
import { isTeammate } from './people.ts';

const TICKETS = '(?:tickets?|e-?mails?|messages?|ones|stuff)';
/** The rules know whether it can be a name at all. */
const WORD = String.raw`(?!about\b|from\b)[\p{L}\p{N}&-]+`;

const REPLY =
  /^(?:reply to|answer|respond to|write back to|write to|e-?mail|(?:write|draft|send)(?: me)? an? (?:e-?mail|reply|answer) (?:to|for)) /i;
const NOT_A_NAME =
  /^(?:them|it|this|these|those|him|her|me|us|all|every\w*|the|my|any\w*|tickets?|#?\d.*|about|from|with|that)\b/i;
const WHOLE_NAME = /^\p{Lu}[\p{L}\p{M}’'-]*(?: \p{Lu}[\p{L}\p{M}’'-]*)*/u;

/** As it was said, and then in other words. */
export function waysToSay(said: string, input: Pick<AgentEngineInput, 'team'>): string[] {
  const isHere = (whose: string) => isTeammate(input, whose);
  const about = (name: string) =>
    said.replace(
      new RegExp(String.raw`\b(?:all |the |our )*(${name}) ${TICKETS}\b`, 'iu'),
      (_, what: string) => `tickets about ${what}`,
    );
  /** "Helen's tickets" are from her, and a colleague's are those that they have. */
  const ofPerson = (name: string) =>
    said.replace(
      new RegExp(String.raw`\b(${name})['’]s (?:open |last |latest )?${TICKETS}\b`, 'iu'),
      (_, whose: string) => `tickets ${isHere(whose) ? 'with' : 'from'} ${whose}`,
    );
  const ways = [
    said,
    ofPerson(WORD),
    ofPerson(`${WORD} ${WORD}`),
    ofPerson(`${WORD} ${WORD} ${WORD}`),
    toCustomer(said, isHere),
    // "the boiler tickets", "heat pump tickets"
    about(WORD),
    about(`${WORD} ${WORD}`),
    // "the invoices", where that is not a file.
    said.replace(
      /^(\w+ )(?:all |the |our )+([\p{L}\p{N}-]{3,}?)s?(?= (?:to|as|done|under)\b)/iu,
      (whole, verb: string, what: string) => (isFileWord(what) ? whole : `${verb}tickets about ${what}`),
    ),
  ];
  return [...new Set(ways)];
}

/** "Reply to Helen Ashworth that we come", "Tell Helen we come": a customer is meant, and never a colleague. */
function toCustomer(said: string, isHere: (name: string) => boolean): string {
  const [verb = ''] = REPLY.exec(said) ?? [];
  const rest = said.slice(verb.length).trim();
  const reminded = /^[Rr]emind me (?:about|of) (?=\p{Lu})/u.exec(said)?.[0];
  if (reminded) return `remind me about tickets from ${said.slice(reminded.length)}`;
  // A customer may share the first name of a colleague.
  const name = WHOLE_NAME.exec(rest)?.[0] ?? rest.split(/[ ,:]/, 1)[0] ?? '';
  if (verb !== '' && !NOT_A_NAME.test(rest) && !isHere(name)) return `reply to everyone from ${rest}`;
  const [, whom = '', words = ''] =
    /^[Tt]ell ((?:\p{Lu}[\p{L}’'-]*)(?: \p{Lu}[\p{L}’'-]*)*),? (?:that )?(.+)$/u.exec(said) ?? [];
  return whom === '' || NOT_A_NAME.test(whom) || isHere(whom)
    ? said
    : `reply to everyone from ${whom} that ${words}`;
}
