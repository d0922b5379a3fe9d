/**
 * Whether an e-mail is what a sorting rule looks for. Each e-mail passes all rules of its organization before anybody
 * else is answered, so its text is made ready once, and each word is searched for once.
 */
import type { RuleCondition } from '#shared/rules/sorting-rules.ts';

export type SortedEmail = { mailboxId: string; from: string | null; subject: string; text: string };

type EmailMatcher = (condition: RuleCondition) => boolean;

export function matcherOf({ mailboxId, from, subject, text }: SortedEmail): EmailMatcher {
  const address = comparable(from ?? '');
  const [inSubject, inText] = [searcher(subject), searcher(text)];

  return ({ field, op, value }) => {
    if (field === 'mailbox') return value === mailboxId;
    if (field === 'from') {
      return op === 'ends_with' ? isFromDomain(address, comparable(value)) : searcher(address)(op, value);
    }
    return (field !== 'body' && inSubject(op, value)) || (field !== 'subject' && inText(op, value));
  };
}

/** Of the domain or one below it; `value` may also be a whole address. */
function isFromDomain(address: string, value: string): boolean {
  if (!value.slice(1).includes('@')) {
    const domain = value.replace(/^[@.]+/, '');
    return (
      domain !== '' &&
      (address.endsWith(`@${domain}`) || (/@.*\./.test(address) && address.endsWith(`.${domain}`)))
    );
  }
  return address === value;
}

/** However somebody's keyboard or mail program writes it. */
const comparable = (text: string): string => text.normalize('NFKC').toLowerCase().replace(/\s+/g, ' ').trim();

function searcher(written: string): (op: RuleCondition['op'], value: string) => boolean {
  let text: string | undefined;
  let words: Set<string> | undefined;
  const readText = () => (text ??= comparable(written));
  const has = (wanted: string): boolean => {
    words ??= wordsIn(written);
    const parts = wanted.match(WORD) ?? [];
    if (!parts.every((part) => words?.has(part))) return false;
    return parts[0] === wanted || holdsWhole(readText(), wanted);
  };
  return (op, value) => {
    if (op === 'has_any_word') return listed(value).some(has);
    const wanted = comparable(value);
    if (op === 'is') return readText() === wanted;
    return op === 'ends_with' ? readText().endsWith(wanted) : readText().includes(wanted);
  };
}

/** Long texts say the same words again and again: each is looked at once. */
function wordsIn(text: string): Set<string> {
  const words = new Set<string>();
  for (const part of new Set(text.split(' '))) {
    for (const word of comparable(part).match(WORD) ?? []) words.add(word);
  }
  return words;
}

/** As people separate them, in their own script too. */
const listed = (value: string): string[] =>
  value
    .split(/[,;،、，\n]/)
    .map(comparable)
    .filter(Boolean);

/**
 * Letters and digits that make one word with their neighbours. Some scripts put no spaces between words, and Korean
 * none before what follows a noun.
 */
const JOINED = String.raw`[[\p{L}\p{M}\p{N}]--[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー\p{Script=Hangul}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]]`;
const WORD = new RegExp(`${JOINED}+`, 'gv');
const BEGINS_JOINED = new RegExp(`^${JOINED}`, 'v');
const ENDS_JOINED = new RegExp(`${JOINED}$`, 'v');

/** Whether several words stand there as they are, and not as a part of longer ones. */
function holdsWhole(text: string, wanted: string): boolean {
  const [begins, ends] = [BEGINS_JOINED.test(wanted), ENDS_JOINED.test(wanted)];
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + 1)) {
    const isPart =
      (begins && ENDS_JOINED.test(text.charAt(at - 1))) ||
      (ends && BEGINS_JOINED.test(text.charAt(at + wanted.length)));
    if (!isPart) return true;
  }
  return false;
}
