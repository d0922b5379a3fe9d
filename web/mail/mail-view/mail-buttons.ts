/** The small round buttons after links, phone numbers and e-mail addresses in an e-mail. */
import { type FoundPart, findContactParts } from '#shared/texts/find-contact-parts.ts';
import { callNumber, emailAction, textNumber } from '#web/foundation/openers.ts';
import { translate } from '#web/foundation/words.ts';

/** Each has its icon in the styles, so that an e-mail full of links costs no more nodes than it must. */
type ButtonKind = 'open' | 'call' | 'text' | 'email';

/** With an address it is a link to it. */
export function makeMailButton(
  kind: ButtonKind,
  label: string,
  title: string,
  address?: string,
): HTMLElement {
  const button = address === undefined ? document.createElement('button') : linkTo(address);
  if (button instanceof HTMLButtonElement) button.type = 'button';
  button.className = 'halvo-btn';
  button.title = title;
  button.setAttribute('aria-label', label);
  button.dataset.halvo = kind;
  return button;
}

function linkTo(address: string): HTMLAnchorElement {
  const link = document.createElement('a');
  link.href = address;
  if (/^https?:/i.test(address)) {
    link.target = '_blank';
    link.rel = 'noopener noreferrer nofollow';
  }
  return link;
}

const openButton = (value: string, address: string) =>
  makeMailButton('open', translate('Open {value}', { value }), translate('Open link'), address);

/** `label`: the number as it was written. */
export function callTextButtons(tel: string, label: string): [call: HTMLElement, text: HTMLElement] {
  const value = { value: label };
  const buttons: [HTMLElement, HTMLElement] = [
    makeMailButton('call', translate('Call {value}', value), translate('Call'), tel),
    makeMailButton('text', translate('Text {value}', value), translate('Text|phone')),
  ];
  for (const { dataset } of buttons) Object.assign(dataset, { tel, label });
  return buttons;
}

const NOT_LOOKED_INTO = 'a, style, script, code, pre, button, textarea';
/** An e-mail with more links, addresses or numbers is a list, and buttons would only bury it. */
export const MOST_BUTTONS = 500;

/** `left` counts down, for an e-mail that comes in several parts; `place` is where this part goes. */
export function addContactButtons(
  part: ParentNode,
  place: Element,
  left: { links: number; contacts: number },
): void {
  const links = [...part.querySelectorAll('a')].slice(0, left.links);
  left.links -= links.length;
  for (const link of links) addToLink(link);
  if (place.closest(NOT_LOOKED_INTO)) return;
  // Without a filter of its own the walk stays in the browser's hands.
  const walker = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    if (/[\d@.]/.test(text.data) && !text.parentElement?.closest(NOT_LOOKED_INTO)) texts.push(text);
  }
  for (const text of texts) {
    const parts = findContactParts(text.data);
    if (parts.every(({ type }) => type === 'text')) continue;
    const nodes = document.createDocumentFragment();
    for (const part of parts) {
      if (part.type !== 'text') left.contacts -= 1;
      nodes.append(left.contacts >= 0 ? contactNode(part) : part.v);
    }
    text.replaceWith(nodes);
  }
}

function addToLink(link: HTMLAnchorElement): void {
  const address = link.getAttribute('href') ?? '';
  const words = link.textContent.trim();
  if (/^https?:/i.test(address)) {
    if (words !== '' && !link.querySelector('img')) link.after(openButton(words, address));
  } else if (/^tel:/i.test(address)) {
    const phone = phoneIn(words);
    // The link itself calls.
    if (phone) link.after(callTextButtons(phone.tel, phone.v)[1]);
  }
}

const phoneIn = (text: string) => findContactParts(text).find((part) => part.type === 'phone');

function contactNode(part: FoundPart): Node | string {
  if (part.type === 'text') return part.v;
  const contact = document.createElement('span');
  contact.className = 'halvo-contact';
  if (part.type === 'link') {
    const link = linkTo(part.href);
    link.textContent = part.v;
    link.title = part.v;
    contact.append(link, openButton(part.v, part.href));
  } else if (part.type === 'phone') contact.append(part.v, ...callTextButtons(part.tel, part.v));
  else {
    const label = translate('Email {value}', { value: part.v });
    const button = makeMailButton('email', label, translate('Email'), part.mailto);
    button.dataset.email = part.v;
    contact.classList.add('halvo-contact-email');
    contact.append(part.v, button);
  }
  return contact;
}

/** Calls, texts and writes inside the app where it can; all other links do what links do. */
export function answerClick(event: MouseEvent): void {
  const pressed = event.target instanceof Element ? event.target.closest<HTMLElement>('a, button') : null;
  if (!pressed) return;
  const { halvo: kind, tel, label, email } = pressed.dataset;
  if (kind === 'text' && tel) {
    event.preventDefault();
    textNumber(tel, label ?? tel);
  } else if (kind === 'email') {
    if (email && emailAction(email)) event.preventDefault();
  } else if (kind === 'call' || (kind === undefined && /^tel:/i.test(pressed.getAttribute('href') ?? ''))) {
    const shown = (label ?? pressed.textContent).trim();
    const number = tel ?? phoneIn(shown)?.tel;
    if (number && callNumber(number, shown)) event.preventDefault();
  }
}
