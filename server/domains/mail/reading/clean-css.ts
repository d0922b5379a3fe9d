/**
 * The styles of e-mails, by an allow-list: plain rules in plain media queries. Nothing in them loads anything, reaches
 * out of the e-mail or depends on what a browser makes of characters that are written in a roundabout way.
 */
import { type CssNode, type Declaration, generate, ident, type List, parse, walk } from 'css-tree';
import {
  isEndlessLayout,
  isEndlessSelector,
  isOwnClass,
  MAIL_STYLE_FUNCTIONS,
  MOST_SELECTORS,
} from '#shared/vocabulary/mail-html.ts';
import { webAddress } from './web-address.ts';

const PSEUDO_CLASSES = new Set(
  (
    'active checked empty first-child first-of-type focus focus-visible hover is lang last-child last-of-type link not ' +
    'nth-child nth-last-child nth-of-type only-child only-of-type visited where'
  ).split(' '),
);
const PSEUDO_ELEMENTS = new Set(['after', 'before', 'first-letter', 'first-line', 'marker']);
const PLAIN_NAME = /^-?[a-z][a-z-]*$/i;

/** Declarations, and the address of the picture behind their element, which is held back. */
export type CleanStyle = { style: string; background?: string | undefined };

/** Cleans a `style` attribute. */
export function cleanDeclarations(css: string): CleanStyle {
  const style = cleaned(css, 'declarationList', (parsed) => {
    const background = parsed.type === 'DeclarationList' ? keepDeclarations(parsed.children) : undefined;
    return { style: generate(parsed), background };
  });
  return style ?? { style: '' };
}

export function cleanStyleSheet(css: string): string {
  const style = cleaned(css, 'stylesheet', (parsed) => {
    if (parsed.type === 'StyleSheet') keepRules(parsed.children, { selectors: MOST_SELECTORS });
    return generate(parsed);
  });
  // Only texts may hold this character, and there its escaped form means the same. It never ends the style element.
  return (style ?? '').replaceAll('<', '\\3c ');
}

/** Nothing of what is nested deeper than a parser can follow. */
function cleaned<Result>(
  css: string,
  context: string,
  clean: (parsed: CssNode) => Result,
): Result | undefined {
  try {
    return clean(parse(css, { context }));
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

/** `left` counts down to where there are too many. */
function keepRules(rules: List<CssNode>, left: { selectors: number }): void {
  rules.forEach((rule, item) => {
    if (rule.type === 'Rule' && isPlainSelector(rule.prelude)) {
      keepDeclarations(rule.block.children);
      if (!rule.block.children.isEmpty) left.selectors -= generate(rule.prelude).split(',').length;
      if (!rule.block.children.isEmpty && left.selectors >= 0) return;
    }
    if (
      rule.type === 'Atrule' &&
      rule.name.toLowerCase() === 'media' &&
      rule.block &&
      isParsed(rule.prelude)
    ) {
      keepRules(rule.block.children, left);
      if (!rule.block.children.isEmpty) return;
    }
    rules.remove(item);
  });
}

/** Leaves clean declarations and answers the last picture that one of them would have put behind its element. */
function keepDeclarations(declarations: List<CssNode>): string | undefined {
  let background: string | undefined;
  declarations.forEach((declaration, item) => {
    if (declaration.type !== 'Declaration') declarations.remove(item);
    else {
      background = takePicture(declaration) ?? background;
      if (!isPlainDeclaration(declaration)) declarations.remove(item);
    }
  });
  return background;
}

/** A colour beside the picture stays: the text on it may be white. */
function takePicture({ property, value }: Declaration): string | undefined {
  if (value.type !== 'Value' || !/^background(-image)?$/i.test(property)) return undefined;
  let address: string | undefined;
  value.children.forEach((part, item) => {
    if (part.type !== 'Url') return;
    address = webAddress(part.value);
    value.children.remove(item);
  });
  return address;
}

function isPlainDeclaration({ property, value }: Declaration): boolean {
  if (value.type !== 'Value' || value.children.isEmpty || !PLAIN_NAME.test(property)) return false;
  if (isEndlessLayout(property, generate(value))) return false;
  return everyNode(value, (node) => {
    if (node.type === 'Function') return MAIL_STYLE_FUNCTIONS.includes(node.name.toLowerCase());
    if (node.type === 'Identifier') return !node.name.includes('\\');
    return node.type !== 'Url' && node.type !== 'Raw';
  });
}

function isPlainSelector(selector: CssNode): boolean {
  return everyNode(selector, (node) => {
    if (node.type === 'PseudoClassSelector') return PSEUDO_CLASSES.has(node.name.toLowerCase());
    if (node.type === 'PseudoElementSelector') return PSEUDO_ELEMENTS.has(node.name.toLowerCase());
    if (node.type === 'Combinator') return !isEndlessSelector(node.name);
    if (node.type === 'ClassSelector') return !isOwnClass(ident.decode(node.name));
    return node.type !== 'Raw' && node.type !== 'NestingSelector';
  });
}

const isParsed = (node: CssNode | null) =>
  node !== null && everyNode(node, ({ type }) => type !== 'Raw' && type !== 'Function');

function everyNode(root: CssNode, isFine: (node: CssNode) => boolean): boolean {
  let isClean = true;
  walk(root, function (node) {
    if (isFine(node)) return undefined;
    isClean = false;
    return this.break;
  });
  return isClean;
}
