/** What the app and a person can do with a page: edit, zoom, print, save, look at it. */

import { headless, openWindows } from './app.ts';
import { type NativeImage, nativeImage } from './native-image.ts';
import { Page } from './page.ts';
import { inBrowser } from './schemes.ts';

type PrintCallback = (success: boolean, failureReason: string) => void;

/** What was printed without a display, where no printer gets it. */
export const printed: { url: string; text: string }[] = [];

export class WebContents extends Page {
  #zoomLevel = 0;
  #devTools = false;

  reloadIgnoringCache = () => this.reload(true);

  undo = () => this.#edit('undo');
  redo = () => this.#edit('redo');
  cut = () => this.#edit('cut');
  copy = () => this.#edit('copy');
  paste = () => this.#edit('paste');
  delete = () => this.#edit('delete');
  selectAll = () => this.#edit('selectAll');
  #edit(command: string): void {
    this.do((target) => target.send('Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] }));
  }
  /** The word is selected since the click on it. */
  replaceMisspelling(text: string): void {
    this.do((target) => target.send('Input.insertText', { text }));
  }

  getZoomLevel = () => this.#zoomLevel;
  setZoomLevel(level: number): void {
    this.#zoomLevel = level;
    this.#zoom();
  }
  /** Each level is a fifth larger than the one before. */
  #zoom(): void {
    void this.executeJavaScript(`document.documentElement.style.zoom = ${1.2 ** this.#zoomLevel}`);
  }

  toggleDevTools(): void {
    this.#devTools = !this.#devTools;
    this.emit(this.#devTools ? 'devtools-opened' : 'devtools-closed');
  }

  print(_options: object = {}, done: PrintCallback = () => {}): void {
    void this.#print(done);
  }
  async #print(done: PrintCallback): Promise<void> {
    let failure = '';
    try {
      // The print dialog belongs to a window that can be seen.
      if (!headless)
        [...openWindows].find(({ webContents }) => webContents === (this as unknown))?.showInactive();
      const text = await this.executeJavaScript(headless ? 'document.body.innerText' : 'print()');
      if (headless) printed.push({ url: this.getURL(), text: String(text) });
    } catch {
      failure = 'Print job failed';
    }
    done(failure === '', failure);
  }

  /** The browser saves it where it saves all downloads. */
  downloadURL(address: string): void {
    const link = JSON.stringify(inBrowser(address));
    const click = `Object.assign(document.createElement('a'), { href: ${link}, download: '' }).click()`;
    void this.executeJavaScript(click, true);
  }

  /** The page as it looks, no larger than `within`. */
  async capturePage(within?: Electron.Size): Promise<NativeImage> {
    const target = await this.attached;
    const { cssVisualViewport } = await target.send('Page.getLayoutMetrics');
    const { clientWidth: width, clientHeight: height } = cssVisualViewport;
    const scale = within ? Math.min(1, within.width / width, within.height / height) : 1;
    const clip = { x: 0, y: 0, width, height, scale };
    const { data } = await target.send('Page.captureScreenshot', { format: 'png', clip });
    return nativeImage.createFromBuffer(Buffer.from(data, 'base64'));
  }
}
