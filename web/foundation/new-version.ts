/**
 * With a new version of the app, the server no longer has the files of the one before. A page that is still open cannot
 * fetch what it has not needed so far, until it is loaded anew.
 */
import { isWriting } from './is-writing.ts';

/** Whether the server gives out another version by now. Not while it is being exchanged and has none. */
export async function isOutdated(): Promise<boolean> {
  const start = document.querySelector<HTMLScriptElement>('script[type="module"][src]')?.src;
  if (!start) return false;
  try {
    const answer = await fetch(location.href, { cache: 'no-store' });
    const page = answer.ok ? await answer.text() : '';
    return page.includes('type="module"') && !page.includes(new URL(start).pathname);
  } catch {
    return false;
  }
}

const alive: (() => boolean)[] = [];

/** For what would end with the page, such as a call. */
export const keepsPage = (isAlive: () => boolean): void => void alive.push(isAlive);

/** What asks before somebody leaves would ask now, too. */
const mayLeave = (): boolean =>
  !alive.some((isAlive) => isAlive()) && dispatchEvent(new Event('beforeunload', { cancelable: true }));

/** Whoever has sent a message is still in its box: that one is as empty afterwards, and finds the next letters by itself. */
const isInEmptyForm = (box: Element | null): boolean =>
  box instanceof HTMLTextAreaElement &&
  [box, ...(box.form?.elements ?? [])].every(
    (field) => !isWriting(field) || !('value' in field && field.value),
  );

/** Nothing that is open would be gone afterwards. */
export function mayStartAfresh(): boolean {
  const box = document.activeElement;
  const isBusy = isWriting(box) && !isInEmptyForm(box);
  return !isBusy && !document.querySelector('dialog[open]') && mayLeave();
}

const renewWhenLeft = (): void => {
  if (document.hidden && mayStartAfresh()) location.reload();
};

/**
 * Something cannot be fetched. If that is because there is a new version, the page is loaded anew: at once when somebody
 * waits for a whole screen, and otherwise when nobody looks.
 */
export async function renewPage(isAwaited: boolean): Promise<void> {
  if (!(await isOutdated())) return;
  if (isAwaited && mayLeave()) location.reload();
  else renewWhenLeft();
  // Added once, however often it is asked for.
  document.addEventListener('visibilitychange', renewWhenLeft);
}
