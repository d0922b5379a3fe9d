/** What AI engines really answer: the record that was asked for, whatever stands around it, or why there is none. */

/**
 * `busy`: asked again in a moment, it may answer. `away`: nobody is there to answer. `refused`: a filter of its company reads the question and
 * keeps it back. `empty`: it said nothing. `wrong`: all else.
 */
export type Trouble = 'busy' | 'away' | 'refused' | 'empty' | 'wrong';

export type EngineAnswer =
  { answer: object; tokens: number | undefined } | { trouble: Trouble; status: number; told: string };

type Fields = Record<string, unknown>;

const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};
const firstOf = (value: unknown): unknown => (Array.isArray(value) ? (value as unknown[])[0] : value);
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** Their names for it: of Microsoft, OpenRouter, Google, Alibaba and others. */
const REFUSED =
  /content.?filter|content management policy|content policy|responsibleai|prohibited.?content|data.?inspection.?failed|sensitive.?words|moderation|\bflagged\b/i;

export function readEngineAnswer(status: number, body: string): EngineAnswer {
  const whole = parsed(body);
  // Google puts its errors into a list.
  const { choices, usage, error, ...rest } = fieldsOf(firstOf(whole));
  const choice = fieldsOf(firstOf(choices));
  const wrong = error ?? choice.error ?? (status >= 400 ? rest : undefined);
  if (wrong) return troubleIn(wrong, status, whole === undefined ? body : '');

  const { message, finish_reason: finish } = choice;
  const { content, refusal, reasoning_content, reasoning } = fieldsOf(message);
  const none = (trouble: Trouble, told: string) => ({ trouble, status, told });
  if (refusal || REFUSED.test(textOf(finish))) return none('refused', 'It refused.');
  if (finish === 'length') return none('wrong', 'Its answer was cut off.');
  const said = Array.isArray(content) ? content.map(wordsOf).join('') : textOf(content);
  // Some put all that a thinking model says among its thoughts. Only an answer alone is one there.
  const thought = textOf(reasoning_content) || textOf(reasoning);
  const text = said.trim() || (/^\s*\{[^]*\}\s*$/.test(thought) ? thought : '');
  if (text === '') return none('empty', 'It said nothing.');
  const answer = recordIn(text);
  const tokens = fieldsOf(usage).total_tokens;
  return answer
    ? { answer, tokens: typeof tokens === 'number' && tokens >= 0 ? Math.ceil(tokens) : undefined }
    : none('wrong', 'It answered no record.');
}

function troubleIn(error: unknown, sent: number, plain: string): EngineAnswer {
  const { code, message, detail, type, innererror, metadata } = fieldsOf(error);
  // With status 200, the error tells the right one.
  const status = sent >= 400 ? sent : Number(code) || 500;
  const told =
    textOf(error) ||
    textOf(message) ||
    textOf(detail) ||
    textOf(fieldsOf(firstOf(detail)).msg) ||
    plain.replaceAll(/<[^<>]*>/g, ' ');
  const reasons = [
    told,
    code,
    type,
    fieldsOf(innererror).code,
    fieldsOf(metadata).raw,
    fieldsOf(metadata).reasons,
  ];
  const isRefused = [200, 400, 403, 451].includes(status) || sent === 200;
  if (isRefused && REFUSED.test(reasons.map((reason) => JSON.stringify(reason)).join(' '))) {
    return { trouble: 'refused', status, told };
  }
  if (status === 429 || status === 503) return { trouble: 'busy', status, told };
  return { trouble: status >= 500 ? 'away' : 'wrong', status, told };
}

/** Thoughts stand in parts of their own. */
function wordsOf(part: unknown): string {
  const { type, text } = fieldsOf(part);
  return typeof part === 'string' ? part : type === undefined || type === 'text' ? textOf(text) : '';
}

const THOUGHTS_END = /<\/(?:think|thinking|thought|thoughts|reasoning)>|\[\/THINK\]|◁\/think▷/i;
/** Of what looks like a record and is none, such as "{count}" in a sentence. */
const MOST_LOOKS = 50;

/** The record in what an engine says: by itself, between code marks, behind thoughts or words. */
function recordIn(said: string): object | undefined {
  const alone = asRecord(parsed(said));
  if (alone) return alone;
  const end = said.trimStart().startsWith('{') ? null : THOUGHTS_END.exec(said);
  const text = end ? said.slice(end.index + end[0].length) : said;
  let longest = { length: 0, record: undefined as object | undefined };
  let from = text.indexOf('{');
  for (let looks = 0; from !== -1 && looks < MOST_LOOKS; looks += 1) {
    const to = endOfRecord(text, from);
    const record = to === -1 ? undefined : asRecord(parsed(text.slice(from, to)));
    if (record && to - from > longest.length) longest = { length: to - from, record };
    from = text.indexOf('{', record ? to : from + 1);
  }
  return longest.record;
}

/** Where the bracket at `from` is closed again; -1 where it never is. */
function endOfRecord(text: string, from: number): number {
  let open = 0;
  // A text with all that stands in it counts as one.
  const marks = /"(?:[^"\\]|\\[^])*"|[{}]/g;
  marks.lastIndex = from;
  for (let mark = marks.exec(text); mark; mark = marks.exec(text)) {
    if (mark[0] === '{') open += 1;
    else if (mark[0] === '}') open -= 1;
    if (open === 0) return marks.lastIndex;
  }
  return -1;
}

function asRecord(value: unknown): object | undefined {
  const one = firstOf(value);
  return typeof one === 'object' && one !== null && !Array.isArray(one) ? one : undefined;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return undefined;
  }
}

const MOST_TOLD = 200;
/** So many characters in a row that stand in the question too are somebody's words. */
const LEAST_QUOTED = 12;

/** What an engine said is wrong, for the server's log: cut short, and without the key and what people wrote. */
export function forLog(told: string, key: string, question: string): string {
  let text = (key ? told.replaceAll(key, '…') : told).replaceAll(/\s+/g, ' ').slice(0, MOST_TOLD).trim();
  for (let from = 0; from + LEAST_QUOTED <= text.length; from += 1) {
    let to = from + LEAST_QUOTED;
    if (!question.includes(text.slice(from, to))) continue;
    while (to < text.length && question.includes(text.slice(from, to + 1))) to += 1;
    text = `${text.slice(0, from)}…${text.slice(to)}`;
  }
  return text;
}
