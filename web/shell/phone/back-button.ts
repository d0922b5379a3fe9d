/** Android's Back: first it closes what lies on top, then it leaves the page, and at the very beginning the app. */
import { App } from '@capacitor/app';

export const followBackButton = (): Promise<unknown> =>
  App.addListener('backButton', ({ canGoBack }) => {
    if (closeTopmost()) return;
    if (canGoBack) history.back();
    else void App.minimizeApp();
  });

/** As the Escape key does it, on which all that can be closed agrees. A dialog that stays keeps its page. */
function closeTopmost(): boolean {
  const dialog = [...document.querySelectorAll<HTMLElement>('dialog[open]')].at(-1);
  const focused = document.activeElement ?? document.body;
  const target = dialog && !focused.closest('dialog[open], [popover]') ? dialog : focused;
  const escape = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  return !target.dispatchEvent(escape) || dialog !== undefined;
}
