/** Puts an e-mail into its own shadow tree, where neither its styles nor the app's reach the other. */

import { addRest, type Rest, takeRest } from './beginning.ts';
import { cleanMail, cleanPart } from './clean-mail.ts';
import { layOutLongTexts } from './long-texts.ts';
import { addContactButtons, answerClick, MOST_BUTTONS } from './mail-buttons.ts';
import mailViewStyles from './mail-view.css?inline';
import { type MailFile, placePictures, remotePicture } from './pictures.ts';
import { markQuotes } from './quotes.ts';

type MailChoices = {
  html: string;
  files: readonly MailFile[];
  showPictures: boolean;
  contactButtons: boolean;
  /** Even if it is long. */
  wholeAtOnce: boolean;
};

export type BuiltMail = {
  html: string;
  root: HTMLElement;
  content: HTMLElement;
  /** There are pictures on the internet, shown or not. */
  hasRemotePictures: boolean;
  /** Each resolves once one that came with it is there, or will not come. */
  ownPictures: readonly Promise<void>[];
  /** There are earlier messages below the newest one. */
  canFold: boolean;
  /** What is not in `content` yet. */
  rest: Rest;
  addRest: () => void;
};

let ownStyles: CSSStyleSheet | undefined;

export function buildMail(host: HTMLElement, mail: MailChoices): BuiltMail {
  // Whoever has begun to read may be anywhere in it.
  const isBeingRead = (host.shadowRoot?.textContent ?? '') !== '';
  const shadow = host.shadowRoot ?? host.attachShadow({ mode: 'open' });
  const { body, styles } = cleanMail(mail.html);
  const hasRemotePictures = body.querySelector(remotePicture) !== null;
  const { canFold } = markQuotes(body);
  const rest = mail.wholeAtOnce || isBeingRead ? [] : takeRest(body);

  const ownPictures: Promise<void>[] = [];
  const buttonsLeft = { links: MOST_BUTTONS, contacts: MOST_BUTTONS };
  /** Nothing gets into the page without this. */
  const takeIn = (part: DocumentFragment, place: Element) => {
    cleanPart(part);
    document.adoptNode(part);
    ownPictures.push(...placePictures(part, styles, mail.files, mail.showPictures));
    if (mail.contactButtons) addContactButtons(part, place, buttonsLeft);
    layOutLongTexts(part);
  };
  const content = document.createElement('div');
  content.className = 'mail-fit';
  const beginning = new Range();
  beginning.selectNodeContents(body);
  const nodes = beginning.extractContents();
  takeIn(nodes, content);
  content.append(nodes);

  if (!ownStyles) {
    ownStyles = new CSSStyleSheet();
    ownStyles.replaceSync(mailViewStyles);
  }
  shadow.adoptedStyleSheets = [ownStyles, styles];
  const root = document.createElement('div');
  root.className = 'mail';
  root.dir = 'auto';
  root.addEventListener('click', answerClick);
  root.append(content);
  shadow.replaceChildren(root);
  return {
    html: mail.html,
    root,
    content,
    hasRemotePictures,
    ownPictures,
    canFold,
    rest,
    addRest: () => {
      // Or the browser would look for the direction of all of it anew with each node that comes in.
      root.dir = getComputedStyle(root).direction;
      addRest(rest, takeIn);
      root.dir = 'auto';
    },
  };
}
