/** Puts an e-mail into its own shadow tree, where neither its styles nor the app's reach the other. */

import { cleanMail } from './clean-mail.ts';
import { layOutLongTexts } from './long-texts.ts';
import { addContactButtons, answerClick } from './mail-buttons.ts';
import mailViewStyles from './mail-view.css?inline';
import { type MailFile, placePictures } from './pictures.ts';
import { markQuotes } from './quotes.ts';

type MailChoices = {
  html: string;
  files: readonly MailFile[];
  showPictures: boolean;
  contactButtons: boolean;
};

export type BuiltMail = {
  root: HTMLElement;
  content: HTMLElement;
  /** Pictures on the internet, shown or not. */
  remotePictures: number;
  /** Resolves once those that came with it are there, or will not come. */
  ownPictures: Promise<unknown>;
  /** There are earlier messages below the newest one. */
  canFold: boolean;
};

let ownStyles: CSSStyleSheet | undefined;

export function buildMail(host: HTMLElement, mail: MailChoices): BuiltMail {
  const shadow = host.shadowRoot ?? host.attachShadow({ mode: 'open' });
  const { nodes, styles } = cleanMail(mail.html);
  const content = document.createElement('div');
  content.className = 'mail-fit';
  content.append(nodes);
  const { remotePictures, ownPictures } = placePictures(content, styles, mail.files, mail.showPictures);
  const { canFold } = markQuotes(content);
  if (mail.contactButtons) addContactButtons(content);
  layOutLongTexts(content);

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
  return { root, content, remotePictures, ownPictures, canFold };
}
