/**
 * Where texts stand on their screens: what translators have to know and a bare sentence does not tell. It is read
 * out of the source, as far as that can be done without running it.
 */
import { dirname, join } from 'node:path';
import {
  type CallExpression,
  type ImportDeclaration,
  type Node,
  parseSync,
  rawTransferSupported,
  visitorKeys,
} from 'oxc-parser';
import { isNamed, writtenTexts } from './source-texts.ts';

export type Place = {
  file: string;
  /** What people take it for: "button", "heading", "read aloud". */
  role: string;
  /** What else is on the same line, with the text itself in it. */
  line: string;
  /** What fills its placeholders, where their names do not tell. */
  values: string[];
  /** The text shown instead for exactly one, and that for all other counts. */
  forOne: string;
  /**
   * A text that is itself one of the two forms has nothing in that field: for `1 file` only this
   * one is filled.
   */
  forMany: string;
};

/** A node with all that it stands in, the outermost first. */
type Spot = { source: Source; node: Node; above: readonly Node[] };
type Source = {
  file: string;
  text: string;
  /** Its own functions and constants. */
  named: Map<string, Node>;
  /** What it takes from other files, as `idOf` names it. */
  imported: Map<string, string>;
};

const rawTransfer = rawTransferSupported();

/** Every place of every text, by its English. */
export function readPlaces(files: readonly { file: string; text: string }[]): Map<string, Place[]> {
  const marks: { keys: string[]; spot: Spot }[] = [];
  const programs = files.map(({ file, text }) => {
    // Parentheses leave no nodes of their own, so checks of a node's type or parent need not look
    // through them.
    const { program } = parseSync(file, text, { preserveParens: false, rawTransfer });
    const source: Source = { file, text, named: new Map(), imported: new Map() };
    walk(program, (node, above) => {
      const name = definedName(node);
      if (name) source.named.set(name, node);
      if (node.type === 'ImportDeclaration') noteImports(node, source);
      if (node.type !== 'CallExpression' || !isNamed(node.callee, 'translate', 'wordKey')) return;
      const keys = textsOfCall(node, source);
      // `walk` goes on changing its one `above`, so a spot that is kept needs a copy.
      if (keys.length > 0) marks.push({ keys, spot: { source, node, above: [...above] } });
    });
    // The same tree is walked again for the uses, not parsed anew, because `roleIn` compares nodes
    // by identity.
    return { program, source };
  });
  // The order matters: the constructor learns which names hold texts, `addUses` skips all other
  // names, and `describe` follows uses from every file.
  const house = new House(marks.map(({ spot }) => spot));
  for (const { program, source } of programs) house.addUses(program, source);

  const places = new Map<string, Place[]>();
  for (const { keys, spot } of marks) {
    for (const key of keys) {
      const place = { file: spot.source.file, ...house.describe(spot, key, keys) };
      places.set(key, [...(places.get(key) ?? []), place]);
    }
  }
  return places;
}

/** What the files know of each other: which functions and tables give texts, and where those are used. */
class House {
  /** Of the functions, constants and tables in which texts stand. */
  private readonly texts = new Map<string, Set<string>>();
  private readonly uses = new Map<string, Spot[]>();

  constructor(marks: readonly Spot[]) {
    for (const { source, node, above } of marks) {
      // The innermost definition counts: in `function Page() { const labels = { a: wordKey('Go') }
      // }` the text belongs to `labels`, not to `Page`.
      const holder = above.findLast((one) => definedName(one) !== '');
      if (!holder || node.type !== 'CallExpression') continue;
      const name = definedName(holder);
      // A component's texts are a screen, not something that fills a sentence.
      if (/^[A-Z][a-z]/.test(name)) continue;
      const id = idOf(name, source);
      const texts = this.texts.get(id) ?? new Set();
      for (const text of textsOfCall(node, source)) texts.add(text);
      this.texts.set(id, texts);
    }
  }

  addUses(program: Node, source: Source): void {
    walk(program, (node, above) => {
      if (node.type !== 'Identifier' || !isReference(node, above)) return;
      const id = idOf(node.name, source);
      if (!this.texts.has(id)) return;
      const uses = this.uses.get(id) ?? [];
      if (uses.length < 20) uses.push({ source, node, above: [...above] });
      this.uses.set(id, uses);
    });
  }

  describe(spot: Spot, key: string, keys: readonly string[]): Omit<Place, 'file'> {
    const [forOne, forMany] = countPair(spot, keys);
    return {
      role: this.role(spot),
      line: lineAround(spot, key),
      values: this.values(spot, key),
      forOne: forOne === key ? '' : forOne,
      forMany: forMany === key ? '' : forMany,
    };
  }

  /**
   * Goes outwards from the text until a node gives it a role; an empty answer means to look
   * further. In `<Button><b>…</b></Button>` the `b` says nothing, so the button decides. `depth`
   * counts the jumps from a definition to its uses.
   */
  private role({ source, node, above }: Spot, depth = 0): string {
    let below = node;
    for (const one of above.toReversed()) {
      const role = this.roleIn(one, below, { source, node, above }, depth);
      if (role) return role;
      below = one;
    }
    return '';
  }

  /**
   * What one node around the text says about it. `below` is the child through which the text was
   * reached: it tells content from an opening tag, and an argument from a callee.
   */
  private roleIn(one: Node, below: Node, spot: Spot, depth: number): string {
    const { source } = spot;
    if (one.type === 'JSXAttribute') {
      const name = source.text.slice(one.name.start, one.name.end);
      const element = spot.above[spot.above.indexOf(one) - 1];
      const tag = element?.type === 'JSXOpeningElement' ? tagOf(source, element.name) : '';
      // On plain elements and buttons a `title` is a tooltip; on other components it falls through
      // to `title` in `ATTRIBUTES`.
      if (name === 'title' && /^([a-z]|\w*Button)/.test(tag)) return 'tooltip';
      return LISTS[name] ?? ATTRIBUTES[name] ?? `${name} of ${tag}`;
    }
    if (one.type === 'JSXElement' && below.type !== 'JSXOpeningElement') {
      const tag = tagOf(source, one.openingElement.name);
      // The first pattern that fits wins: a tag `ErrorNotice` would be an error, not a notice.
      return ELEMENTS.find(([tags]) => tags.test(tag))?.[1] ?? '';
    }
    if (one.type === 'NewExpression' && isNamed(one.callee, 'UserError', 'Error')) return 'error';
    // For a use such as `whoText(kind)`, the first node above the name is its own call. That is
    // passed over, and what surrounds the call decides.
    if (one.type === 'CallExpression' && below !== one.callee && one !== spot.node) {
      const callee = source.text.slice(one.callee.start, one.callee.end);
      if (callee === 'translate') {
        const sentence = textsOfCall(one, source)[0];
        // A text among the values fills another sentence. One in the first argument, as in
        // `translate(labels[kind])`, is the sentence itself, so the search goes on outwards.
        if (sentence && one.arguments[0] !== below) return `part of “${sentence}”`;
      }
      return CALLS.find(([calls]) => calls.test(callee))?.[1] ?? '';
    }
    if (one.type === 'Property' && one.key.type === 'Identifier' && PROPERTIES[one.key.name]) {
      // `above` may also have attributes of elements inside the property, so only one that starts
      // before the property can enclose it. Thus `label` in `tabs={[{ label: … }]}` is a tab, and
      // elsewhere a label.
      const list = spot.above.find(({ type, start }) => type === 'JSXAttribute' && start < one.start);
      const name = list?.type === 'JSXAttribute' ? source.text.slice(list.name.start, list.name.end) : '';
      return LISTS[name] ?? PROPERTIES[one.key.name] ?? '';
    }
    const name = definedName(one);
    if (!name) return '';
    // Names may refer to each other in a circle, so at most four jumps are made.
    const uses = depth < 4 ? (this.uses.get(idOf(name, source)) ?? []) : [];
    for (const use of uses) {
      // A use within the definition itself, as in a function that calls itself, would only lead
      // back here.
      const role = use.above.includes(one) ? '' : this.role(use, depth + 1);
      if (role) return role;
    }
    // This is never empty, so the search ends at the nearest named definition.
    return /^[A-Z][a-z]/.test(name) ? 'text' : `from ${name}`;
  }

  /**
   * Reads the second argument of the call if it is written out as an object. Placeholders about
   * which `value` finds nothing get no row.
   */
  private values({ source, node }: Spot, key: string): string[] {
    const values = node.type === 'CallExpression' ? node.arguments[1] : undefined;
    if (values?.type !== 'ObjectExpression') return [];
    return values.properties.flatMap((property) => {
      if (property.type !== 'Property' || property.key.type !== 'Identifier') return [];
      const { name } = property.key;
      // A call with two texts has one set of values, and a text such as `1 file` may not use them
      // all.
      const value = key.includes(`{${name}}`) ? this.value(property.value, source) : '';
      return value === '' || value === name ? [] : [`{${name}} ${value}`];
    });
  }

  private value(node: Node, source: Source): string {
    const texts = [...this.textsIn(node, source)];
    if (texts.length > 0) {
      return `= ${texts
        .slice(0, 6)
        .map((text) => `“${text}”`)
        .join(' | ')}${texts.length > 6 ? ' …' : ''}`;
    }
    let shown = node;
    if (node.type === 'Identifier') {
      // Follows a constant by one step: after `const when = agoText(at)`, `{ when }` is explained
      // by the example for `agoText`.
      const definition = source.named.get(node.name);
      if (definition?.type === 'VariableDeclarator' && definition.init?.type === 'CallExpression') {
        shown = definition.init;
      }
    }
    if (shown.type === 'CallExpression') {
      const callee = source.text.slice(shown.callee.start, shown.callee.end);
      return EXAMPLES[callee] ? `like ${EXAMPLES[callee]}` : '';
    }
    return '';
  }

  /**
   * Gathers the texts that stand in an expression or behind names in it, such as `labels[kind]`.
   * `depth` stops it after three constants in a row, so a circle of them ends too.
   */
  private textsIn(value: Node, source: Source, depth = 0): Set<string> {
    const texts = new Set<string>();
    walk(value, (node, above) => {
      if (node.type === 'CallExpression' && isNamed(node.callee, 'translate', 'wordKey')) {
        for (const text of textsOfCall(node, source)) texts.add(text);
      }
      if (node.type !== 'Identifier' || depth > 2 || !isReference(node, above)) return;
      const definition = source.named.get(node.name);
      // Constants of this file are searched afresh, which also reaches further constants they draw
      // on. Functions and imported names are looked up in what the constructor gathered.
      const found =
        definition?.type === 'VariableDeclarator' && definition.init && !isFunction(definition.init)
          ? this.textsIn(definition.init, source, depth + 1)
          : this.texts.get(idOf(node.name, source));
      for (const text of found ?? []) texts.add(text);
    });
    return texts;
  }
}

/** Those that say more than the element they belong to. */
const ATTRIBUTES: Record<string, string> = {
  'aria-label': 'read aloud',
  'aria-description': 'read aloud',
  alt: 'read aloud for a picture',
  title: 'title',
  placeholder: 'placeholder in a box',
  label: 'label',
  legend: 'heading',
  confirmLabel: 'button',
  hint: 'hint',
  lead: 'text under the title',
  eyebrow: 'small text over the title',
};

/** Attributes that hold rows of objects. */
const LISTS: Record<string, string> = {
  items: 'menu entry',
  choices: 'choice',
  options: 'choice',
  tabs: 'tab',
  columns: 'column',
};

const PROPERTIES: Record<string, string> = {
  title: 'title',
  label: 'label',
  hint: 'hint',
  placeholder: 'placeholder in a box',
  description: 'text',
  confirmLabel: 'button',
};

/** Tags that only set off words (`span`, `b`) have no role of their own. */
const ELEMENTS: [RegExp, string][] = [
  [/^(button|\w*Button)$/, 'button'],
  [/^(a|\w*Link)$/, 'link'],
  [/^(h[1-6]|legend|summary)$/, 'heading'],
  [/^label$/, 'label'],
  [/^option$/, 'choice'],
  [/^th$/, 'column'],
  [/^dt$/, 'name of a value'],
  [/Badge$/, 'badge'],
  [/Error\w*$/, 'error'],
  [/Notice$/, 'notice'],
  [/^(p|li|td|dd|div|section|header|footer|figcaption|blockquote)$/, 'text'],
];

/**
 * Tried in this order on the callee as it is written: `showToast` is a notice, while `toast.error`
 * does not end in "toast" and so becomes an error.
 */
const CALLS: [RegExp, string][] = [
  [/toast$/i, 'notice that passes'],
  [/^useDocumentTitle$/, 'title of the window'],
  [/error|fail/i, 'error'],
  [/announce|readOut/i, 'read aloud'],
];

/** What functions that put values into words give. */
const EXAMPLES: Record<string, string> = {
  agoText: '“5 min ago”, “Tue”, “Mar 4”',
  agoWithTime: '“5 min ago · 9:05 AM”',
  dayLabel: '“Today”, “Tuesday, March 3”',
  dueTime: '“today 4:30 PM”, “Fri 9:00 AM”',
  relativeTime: '“in 5 minutes”, “yesterday”',
  expiresInText: '“5 min”, “2 h”',
  listText: '“Ann, Ben, and Eve”',
  formatDate: '“Mar 3, 2026”',
  formatLongDate: '“March 3, 2026”',
  formatDateTime: '“Mar 3, 2026, 4:30 PM”',
  shortTimeText: '“4:30 PM”',
  shortDayText: '“Tue, Mar 3”',
  wholeDayText: '“Tuesday, March 3”',
  dayWithoutYear: '“Mar 3”',
  dayWithYear: '“Mar 3, 2026”',
  shortDayTime: '“Fri 9:00 AM”',
  shortDateTime: '“Tue, Mar 3, 9:05 AM”',
  weekdayText: '“Sun”',
  longWeekdayText: '“Tuesday”',
  formatSize: '“12 KB”',
  formatFileSize: '“12 KB”',
  formatMoney: '“$12.50”',
  moneyText: '“$12.50”',
  languageName: '“German”',
};

/** `n === 1 ? translate('1 ticket') : translate('{n} tickets', { n })`, also with both texts in one call. */
function countPair({ source, node, above }: Spot, keys: readonly string[]): [string, string] {
  // The nearest choice around the call, unless the call has both texts itself, as in `translate(n
  // === 1 ? '1 file' : '{n} files', { n })`.
  let choice = above.findLast(({ type }) => type === 'ConditionalExpression');
  if (keys.length === 2 && node.type === 'CallExpression' && node.arguments[0]) choice = node.arguments[0];
  if (choice?.type !== 'ConditionalExpression') return ['', ''];
  const test = source.text.slice(choice.test.start, choice.test.end);
  // Other conditions, such as `isOpen` or `n === 10`, do not choose between one and many.
  if (!/[=!]== 1\b|> 1\b/.test(test)) return ['', ''];
  const [yes, no] = [choice.consequent, choice.alternate].map((arm) =>
    arm.type === 'CallExpression' ? textsOfCall(arm, source)[0] : writtenTexts(arm)[0],
  );
  if (!yes || !no) return ['', ''];
  // `n > 1` and `n !== 1` have the form for many first, so the arms are swapped: the result begins
  // with the form for one.
  return / === 1\b/.test(test) ? [yes, no] : [no, yes];
}

/** The line that a screen puts together from several pieces, or nothing where the text stands alone. */
function lineAround({ source, above }: Spot, key: string): string {
  const passed = ['JSXExpressionContainer', 'LogicalExpression', 'ConditionalExpression', 'TemplateLiteral'];
  // Skips what merely wraps or chooses: `above[at]` may then hold the pieces of the line, and
  // `above[at + 1]` is its child with the text.
  const at = above.findLastIndex(({ type }) => !passed.includes(type));
  const template = above.findLast(({ type }, index) => index > at && type === 'TemplateLiteral');
  const parent = above[at];
  let pieces: string[] = [];
  if (template?.type === 'TemplateLiteral') {
    // There is one string more than expressions, so the slice after the last is empty.
    // `${translate('in')} ${place}` gives `[in] <place>`.
    pieces = template.quasis.flatMap(({ value }, index) => [
      value.cooked ?? '',
      ...template.expressions.slice(index, index + 1).map((one) => piece(one, source)),
    ]);
  } else if (parent?.type === 'JSXElement' || parent?.type === 'JSXFragment') {
    const own = parent.children.findIndex((child) => child === above[at + 1]);
    const isBlock = (child: Node): boolean => {
      if (child.type === 'JSXExpressionContainer') return isBlock(child.expression);
      if (child.type === 'LogicalExpression') return isBlock(child.right);
      if (child.type === 'ConditionalExpression') return [child.consequent, child.alternate].some(isBlock);
      return child.type === 'JSXElement' && !INLINE.test(tagOf(source, child.openingElement.name));
    };
    // The line runs from behind the last block before the text up to the next block after it. With
    // no block before, -1 + 1 gives the first child.
    const start = parent.children.findLastIndex((child, index) => index < own && isBlock(child)) + 1;
    const end = parent.children.findIndex((child, index) => index > own && isBlock(child));
    pieces = parent.children.slice(start, end < 0 ? undefined : end).map((child) => piece(child, source));
  }
  const line = pieces.join('').replaceAll(/\s+/g, ' ').trim();
  // Nothing is told where only the text itself would be left, apart from spaces and square
  // brackets.
  return line === '' || line === `[${key}]` || !/[^\s[\]]/.test(line.replace(`[${key}]`, '')) ? '' : line;
}

/**
 * Tags that stay within a line; any other element ends it. A new component that sits among words
 * has to match here, or `line` is cut off at it.
 */
const INLINE = /^(b|strong|em|i|a|code|kbd|span|bdi|time|Ago|\w*Link|\w*Name|Value|Words)$/;

/**
 * Writes a node for translators: texts in square brackets, values and elements in angle brackets,
 * choices with a slash. So `<b>{place}</b>` becomes `<<place>>`.
 */
function piece(node: Node, source: Source): string {
  // JSX drops blank text with a line break in it, but keeps a space between two tags on one line.
  if (node.type === 'JSXText') return /^\s*\n\s*$/.test(node.value) ? '' : node.value;
  if (node.type === 'JSXExpressionContainer') return piece(node.expression, source);
  if (node.type === 'Literal') return String(node.value ?? '');
  if (node.type === 'LogicalExpression') return piece(node.right, source);
  if (node.type === 'ConditionalExpression') {
    const arms = [node.consequent, node.alternate].map((arm) => piece(arm, source)).filter(Boolean);
    return arms.join('/');
  }
  if (node.type === 'CallExpression' && isNamed(node.callee, 'translate')) {
    return textsOfCall(node, source)
      .map((text) => `[${text}]`)
      .join('/');
  }
  if (node.type === 'JSXElement') {
    const inner = node.children.map((child) => piece(child, source)).join('');
    return inner === '' ? '' : `<${inner.trim()}>`;
  }
  if (node.type === 'Identifier') return `<${node.name}>`;
  if (node.type === 'MemberExpression' && node.property.type === 'Identifier')
    return `<${node.property.name}>`;
  if (node.type === 'CallExpression') return '<…>';
  return '';
}

/** The texts of a `translate` or `wordKey`, also those of a constant that it names. */
function textsOfCall(call: CallExpression, source: Source): string[] {
  const [text] = call.arguments;
  if (!text || !isNamed(call.callee, 'translate', 'wordKey')) return [];
  // A name is followed by one step: `translate(TITLE)` takes the texts written in `const TITLE =
  // …` of the same file.
  if (text.type !== 'Identifier') return writtenTexts(text);
  const definition = source.named.get(text.name);
  return definition?.type === 'VariableDeclarator' && definition.init ? writtenTexts(definition.init) : [];
}

/** A name that stands for its value, and is no property or the place where it is defined. */
function isReference(node: Node, above: readonly Node[]): boolean {
  const parent = above.at(-1);
  if (!parent || /^(Import|Export|TS|Label)/.test(parent.type)) return false;
  if (parent.type === 'MemberExpression') return parent.computed || parent.object === node;
  // `{ who }` has `who` as key and as value; only the value counts, so it is noted once.
  if (parent.type === 'Property') return parent.value === node;
  return (
    !('id' in parent && parent.id === node) && !('params' in parent && parent.params.includes(node as never))
  );
}

/** One name for a function or table, in whichever file it is used. */
const idOf = (name: string, { file, imported }: Source): string => imported.get(name) ?? `${file}#${name}`;

/**
 * Notes where a local name comes from, so that both files build the same id: in
 * `web/chat/page.tsx`, `import { whoText as who } from './page1.tsx'` makes `who` stand for
 * `web/chat/page1.tsx#whoText`. This needs file paths from the root, with their endings.
 */
function noteImports({ source: from, specifiers }: ImportDeclaration, source: Source): void {
  const rooms = { '#shared/': 'packages/varno-shared/src/', '#web/': 'web/' };
  const room = Object.entries(rooms).find(([name]) => from.value.startsWith(name));
  const file = room ? from.value.replace(room[0], room[1]) : join(dirname(source.file), from.value);
  for (const one of specifiers) {
    if (one.type === 'ImportSpecifier' && one.imported.type === 'Identifier') {
      source.imported.set(one.local.name, `${file}#${one.imported.name}`);
    }
  }
}

/**
 * Arrow functions are named by the variable that holds them. Destructuring has no single name and
 * gives nothing, like every other kind of node.
 */
function definedName(node: Node): string {
  if (node.type === 'VariableDeclarator') return node.id.type === 'Identifier' ? node.id.name : '';
  return node.type === 'FunctionDeclaration' ? (node.id?.name ?? '') : '';
}

const isFunction = ({ type }: Node) => type === 'ArrowFunctionExpression' || type === 'FunctionExpression';

const tagOf = (source: Source, name: Node): string => source.text.slice(name.start, name.end);

/**
 * Parents come before children, and `above` has the ancestors without the node itself. It is one
 * array for the whole walk, so `enter` may read it but must copy what it keeps.
 */
function walk(node: Node, enter: (node: Node, above: readonly Node[]) => void, above: Node[] = []): void {
  enter(node, above);
  above.push(node);
  for (const key of visitorKeys[node.type] ?? []) {
    const below = (node as unknown as Record<string, Node | (Node | null)[] | null>)[key];
    for (const one of Array.isArray(below) ? below : [below]) if (one) walk(one, enter, above);
  }
  above.pop();
}
