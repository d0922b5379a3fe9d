/**
 * Finds what the server tells people: the sentences of files that refuse something or are named here, and texts in
 * `wordKey('…')`. They go out in English, and pages translate them (`translateSaid`).
 */
import { type Expression, type Node, parseSync, rawTransferSupported, Visitor } from 'oxc-parser';
import { isNamed, writtenTexts } from './source-texts.ts';

const REFUSING = /from '(#server\/core|\.|\.\.)\/(refusal|records|limits)\.ts'/;
/** Files without refusals whose sentences people read, too. */
const TELLING =
  /\/(ai-engine\/(?:asks|sibbo)|ai\/review|mail\/connecting\/discovery|files\/copies|found-files\/reading|group-games)\/|\/(auto-drafts|halvo-time|mail-files|refusal)\.ts$/;
/** What only we read. */
const EXCLUDED =
  /^server\/outside\/(?!ai-engine\/(?:asks|sibbo)\/)|\.test\.|\/testing|demo|examples|roads|samples|hostile|questions|-task\.ts$/;

const SENTENCE = /^[“\p{Lu}\d/{].* .*[.?]$/u;
/** With fewer letters of its own, pages could take other words for it. */
const LEAST_FIXED = 12;
const rawTransfer = rawTransferSupported();

type Template = Extract<Node, { type: 'TemplateLiteral' }>;

export function readServerTexts(file: string, source: string): string[] {
  if (EXCLUDED.test(file)) return [];
  const { program } = parseSync(file, source, { preserveParens: false, rawTransfer });
  const isTelling = REFUSING.test(source) || TELLING.test(file);
  const found: { node: Node; text: string }[] = [];
  /** SQL, what goes to the log, and what has its language already. */
  const unread: Node[] = [];
  const marked: string[] = [];
  new Visitor({
    Literal(node) {
      if (typeof node.value === 'string') found.push({ node, text: node.value });
    },
    TemplateLiteral: (node) => void found.push({ node, text: withPlaces(node, source) }),
    TaggedTemplateExpression: (node) => void unread.push(node),
    NewExpression(node) {
      if (isNamed(node.callee, 'Error')) unread.push(node);
    },
    CallExpression(node) {
      const [text] = node.arguments;
      if (isNamed(node.callee, 'wordKey') && text) marked.push(...writtenTexts(text));
      const isOther =
        isNamed(node.callee, 'ts', 'inEnglish') || source.startsWith('console.', node.callee.start);
      if (isOther) unread.push(node);
    },
  }).visit(program);
  const isRead = (node: Node) => !unread.some(({ start, end }) => start <= node.start && node.end <= end);
  const sentences = found.filter(({ node, text }) => isTelling && SENTENCE.test(text) && isRead(node));
  return [...sentences.map(({ text }) => text), ...marked];
}

/** `A task has at most ${most} steps.` as "A task has at most {most} steps."; empty where other languages could not say it so. */
function withPlaces({ quasis, expressions }: Template, source: string): string {
  if (expressions.some(({ type }) => type === 'ConditionalExpression')) return '';
  const names = new Map<string, string>();
  const fixed = quasis.map(({ value }) => value.cooked ?? '');
  if (fixed.join('').length < LEAST_FIXED) return '';
  const filled = expressions.map((value) => {
    const written = source.slice(value.start, value.end);
    const name = names.get(written) ?? otherThan([...names.values()], nameOf(value));
    names.set(written, name);
    return `{${name}}`;
  });
  return fixed.map((text, place) => text + (filled[place] ?? '')).join('');
}

function nameOf(value: Expression): string {
  if (value.type === 'Identifier') return value.name;
  if (value.type === 'MemberExpression' && value.property.type === 'Identifier') return value.property.name;
  if (value.type === 'ChainExpression') return nameOf(value.expression);
  if (value.type === 'LogicalExpression') return nameOf(value.left);
  return 'value';
}

const otherThan = (taken: readonly string[], name: string): string =>
  taken.includes(name) ? `${name}${taken.length + 1}` : name;
