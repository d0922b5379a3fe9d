/** Message boxes: in their window where there is a display; without one, tests read them and press their buttons. */
import { focusedWindow, headless, openWindows } from './app.ts';

type Options = Electron.MessageBoxOptions;
/** The window that a box belongs to may stand before what the box says. */
type Given = [Electron.BaseWindow, Options] | [Options];
type Open = { options: Options; press: (button: number) => void };

export const openDialogs = new Set<Open>();

/** What a person without a display answers to the boxes that the whole app waits for. */
export const answers: { next?: string } = {};

const buttonsOf = ({ buttons = [] }: Options) => (buttons.length > 0 ? buttons : ['OK']);

/** The button that stands for closing the box. */
function cancelButton({ cancelId, ...options }: Options): number {
  const found = buttonsOf(options).findIndex((label) => /^(cancel|no)$/i.test(label));
  return cancelId ?? Math.max(0, found);
}

export const dialog = {
  async showMessageBox(...given: Given): Promise<Electron.MessageBoxReturnValue> {
    const options = given.at(-1) as Options;
    const response = headless ? await waitForTest(options) : await showInWindow(given[0], options);
    return { response, checkboxChecked: options.checkboxChecked ?? false };
  },
  showMessageBoxSync(...given: Given): number {
    const options = given.at(-1) as Options;
    const pressed = buttonsOf(options).indexOf(answers.next ?? '');
    return pressed < 0 ? cancelButton(options) : pressed;
  },
};

async function waitForTest(options: Options): Promise<number> {
  const { promise, resolve: press } = Promise.withResolvers<number>();
  const open = { options, press };
  openDialogs.add(open);
  const button = await promise;
  openDialogs.delete(open);
  return button;
}

async function showInWindow(owner: object, options: Options): Promise<number> {
  const [first] = openWindows;
  const window = [...openWindows].find((one) => one === owner) ?? focusedWindow() ?? first;
  const cancelId = cancelButton(options);
  window?.show();
  const { message, detail = '' } = options;
  const box = JSON.stringify({ message, detail, buttons: buttonsOf(options), cancelId });
  // A page that goes takes the box along.
  const pressed = await window?.webContents
    .executeJavaScript(`(${showInPage})(${box})`)
    .catch(() => cancelId);
  return Number(pressed ?? cancelId);
}

type Box = { message: string; detail: string; buttons: string[]; cancelId: number };

/** Runs in the page, which gets it as text. */
function showInPage({ message, detail, buttons, cancelId }: Box): Promise<number> {
  const box = document.createElement('dialog');
  const add = (parent: Element, name: string, text: string, css: string) => {
    const element = document.createElement(name);
    element.textContent = text;
    element.style.cssText = css;
    parent.append(element);
    return element;
  };
  box.style.cssText =
    'max-width: 26rem; padding: 1.5rem; font: 1rem/1.45 system-ui; border: 1px solid; border-radius: 1rem';
  add(box, 'strong', message, 'display: block');
  add(box, 'p', detail, 'margin: 0.5rem 0 0; white-space: pre-wrap');
  const row = add(box, 'p', '', 'display: flex; gap: 0.5rem; justify-content: end; margin: 1.25rem 0 0');
  return new Promise((resolve) => {
    for (const [index, label] of buttons.entries()) {
      const look = 'padding: 0.4rem 1rem; font: inherit; border: 1px solid; border-radius: 0.5rem';
      add(row, 'button', label, look).addEventListener('click', () => box.close(String(index)));
    }
    box.addEventListener('close', () => {
      box.remove();
      resolve(Number(box.returnValue || cancelId));
    });
    document.body.append(box);
    box.showModal();
  });
}
