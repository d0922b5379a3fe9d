/** Checks styles as the browser has understood them: however an address was written, it now reads `url(`. */
import { isEndlessLayout, isEndlessSelector, MAIL_STYLE_FUNCTIONS } from '#shared/vocabulary/mail-html.ts';

/** Selectors that reach out of the e-mail, and those of the view's own buttons. */
const REACHES_OUT = /:host|::slotted|::part|halvo-/i;

/** `left` counts down to where there are too many. */
export function cleanRules(list: CSSStyleSheet | CSSGroupingRule, left: { selectors: number }): void {
  const isKept = Array.from(list.cssRules, (rule) => {
    if (rule instanceof CSSMediaRule) {
      cleanRules(rule, left);
      return true;
    }
    if (!(rule instanceof CSSStyleRule)) return false;
    const selector = rule.selectorText;
    if (REACHES_OUT.test(selector) || isEndlessSelector(selector)) return false;
    left.selectors -= selector.split(',').length;
    if (left.selectors < 0) return false;
    while (rule.cssRules.length > 0) rule.deleteRule(0);
    cleanDeclarations(rule.style);
    return true;
  });
  for (let place = isKept.length - 1; place >= 0; place -= 1) {
    if (!isKept[place]) list.deleteRule(place);
  }
}

export function cleanDeclarations(style: CSSStyleDeclaration): void {
  if (!/[(]|grid|column|shadow|content|counter|quotes|list-style/.test(style.cssText)) return;
  const names = Array.from(style);
  for (const name of names) {
    const value = style.getPropertyValue(name);
    if (!isPlain(value) || isEndlessLayout(name, value)) style.removeProperty(name);
  }
}

/** The value is empty where it depends on other declarations. */
function isPlain(value: string): boolean {
  if (value === '') return false;
  for (const [, name = ''] of value.matchAll(/([-\w]*)\(/g)) {
    if (name !== '' && !MAIL_STYLE_FUNCTIONS.includes(name.toLowerCase())) return false;
  }
  return true;
}
