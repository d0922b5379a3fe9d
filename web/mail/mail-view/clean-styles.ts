/** Checks styles as the browser has understood them: however an address was written, it now reads `url(`. */
import { isEndlessLayout, MAIL_STYLE_FUNCTIONS } from '#shared/vocabulary/mail-html.ts';

/** Selectors that reach out of the e-mail, and those of the view's own buttons. */
const REACHES_OUT = /:host|::slotted|::part|halvo-/i;

export function cleanRules(list: CSSStyleSheet | CSSGroupingRule): void {
  for (let place = list.cssRules.length - 1; place >= 0; place -= 1) {
    const rule = list.cssRules[place];
    if (rule instanceof CSSMediaRule) cleanRules(rule);
    else if (rule instanceof CSSStyleRule && !REACHES_OUT.test(rule.selectorText)) {
      while (rule.cssRules.length > 0) rule.deleteRule(0);
      cleanDeclarations(rule.style);
    } else list.deleteRule(place);
  }
}

export function cleanDeclarations(style: CSSStyleDeclaration): void {
  if (!/[(]|grid|column/.test(style.cssText)) return;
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
