/** Finds the texts in a source file: those that the word catalogues hold, and those that nobody marked. */
import { type Argument, type Node, parseSync, rawTransferSupported, Visitor } from 'oxc-parser';

type SourceTexts = {
  /** What the file gives to `translate` and `wordKey`. */
  keys: string[];
  /** What people would read in English whatever their language. */
  faults: { line: number; text: string; advice: string }[];
};

/** What people read or hear: attributes, properties of plain objects, and the first text of a call. */
const READ_PROPERTIES = ['title', 'label', 'hint', 'placeholder', 'description'];
const READ_ATTRIBUTES = READ_PROPERTIES.concat([
  'aria-label',
  'alt',
  'text',
  'lead',
  'eyebrow',
  'legend',
  'confirmLabel',
]);
const TELLING_CALLS = ['toast', 'useDocumentTitle', 'UserError'];
/** What gives the text of the sentence written out in it. */
export const MARKING_CALLS = ['translate', 'translateAround', 'wordKey'];
const TRANSLATING_CALLS = ['translate', 'translateAround'];

/** Marks that look otherwise in other languages. A dot between two parts, and "#", look the same in all. */
const OWN_MARKS = /[,;:?!.()“”]/;

const rawTransfer = rawTransferSupported();

export function readTexts(file: string, source: string): SourceTexts {
  const { program, errors } = parseSync(file, source, { preserveParens: false, rawTransfer });
  if (errors[0]) throw new Error(`${file}: ${errors[0].message}`);
  const marked: Argument[] = [];
  const constants = new Map<string, string[]>();
  const functions: Node[] = [];
  const faults: SourceTexts['faults'] = [];
  const fault = (node: { start: number }, text: string, advice: string) =>
    faults.push({ line: source.slice(0, node.start).split('\n').length, text, advice });
  const checkShown = (node: Node) => {
    for (const text of writtenTexts(node)) {
      if (/\p{L}/u.test(text)) fault(node, text.trim(), "needs translate('…') or inEnglish('…')");
    }
  };
  const enterFunction = (node: Node) => void functions.push(node);
  new Visitor({
    ArrowFunctionExpression: enterFunction,
    FunctionDeclaration: enterFunction,
    FunctionExpression: enterFunction,
    CallExpression(call) {
      const [text] = call.arguments;
      const inFunction = functions.some(({ start, end }) => start < call.start && call.end <= end);
      if (isNamed(call.callee, ...TRANSLATING_CALLS) && !inFunction) {
        fault(call, source.slice(call.start, call.end), 'keeps its first language: use wordKey(…) here');
      }
      if (isNamed(call.callee, ...TELLING_CALLS) && text) checkShown(text);
      if (isNamed(call.callee, ...MARKING_CALLS) && text) marked.push(text);
      if (isJoin(call.callee) && text?.type === 'Literal' && [', ', ' · '].includes(String(text.value))) {
        fault(call, `join('${String(text.value)}')`, 'needs withCommas(…) or withDots(…)');
      }
      const unreadable = isNamed(call.callee, 'wordKey') && text && writtenTexts(text).length === 0;
      if (unreadable || call.arguments.some((argument) => isNamed(argument, 'wordKey'))) {
        fault(call, source.slice(call.start, call.end), 'needs its text written out inside wordKey(…)');
      }
    },
    TemplateLiteral(template) {
      const marks = template.quasis.map(({ value }) => value.cooked ?? '').join(' ');
      if (OWN_MARKS.test(marks) && template.expressions.some(isTranslated)) {
        fault(
          template,
          source.slice(template.start, template.end),
          'needs its marks inside the translated text',
        );
      }
    },
    JSXText(node) {
      if (/[,;?“”]/.test(node.value) && !/\p{L}/u.test(node.value)) {
        fault(node, node.value.trim(), "needs translate('…'): other languages have other marks");
      }
    },
    VariableDeclarator({ id, init }) {
      if (id.type !== 'Identifier' || !init) return;
      constants.set(id.name, [...(constants.get(id.name) ?? []), ...writtenTexts(init)]);
    },
    NewExpression({ callee, arguments: [text] }) {
      if (isNamed(callee, ...TELLING_CALLS) && text) checkShown(text);
    },
    Property({ key, value }) {
      if (key.type === 'Identifier' && READ_PROPERTIES.includes(key.name)) checkShown(value);
    },
    JSXElement: ({ children }) => children.forEach(checkShown),
    JSXFragment: ({ children }) => children.forEach(checkShown),
    JSXAttribute({ name, value }) {
      if (value && name.type === 'JSXIdentifier' && READ_ATTRIBUTES.includes(name.name)) checkShown(value);
    },
  }).visit(program);
  // `const state = open ? 'Open' : 'Closed'; translate(state)` is as good as writing the texts in the call.
  const keys = marked.flatMap((node) =>
    node.type === 'Identifier' ? (constants.get(node.name) ?? []) : writtenTexts(node),
  );
  return { keys, faults };
}

export const isNamed = (node: Argument, ...names: string[]): boolean =>
  node.type === 'Identifier' && names.includes(node.name);

const isTranslated = (node: Node): boolean =>
  node.type === 'CallExpression' && isNamed(node.callee, ...TRANSLATING_CALLS);

const isJoin = (callee: Node): boolean =>
  callee.type === 'MemberExpression' &&
  callee.property.type === 'Identifier' &&
  callee.property.name === 'join';

/** The texts that an expression can give, as far as they are written out in it; "…" stands for what is filled in. */
export function writtenTexts(node: Node): string[] {
  if (node.type === 'Literal') return typeof node.value === 'string' ? [node.value] : [];
  if (node.type === 'JSXText') return [node.value.replaceAll(/&\w+;/g, ' ')];
  if (node.type === 'TemplateLiteral') return [node.quasis.map(({ value }) => value.cooked).join('…')];
  if (node.type === 'ConditionalExpression') return [node.consequent, node.alternate].flatMap(writtenTexts);
  if (node.type === 'LogicalExpression') return [node.left, node.right].flatMap(writtenTexts);
  if (node.type === 'TSAsExpression' || node.type === 'TSNonNullExpression') {
    return writtenTexts(node.expression);
  }
  if (node.type === 'JSXExpressionContainer' && node.expression.type !== 'JSXEmptyExpression') {
    return writtenTexts(node.expression);
  }
  return [];
}
