import { afterBeginning, expectedHeight, isFolded, steadyHeight, widestBox } from './beginning.ts';
import type { BuiltMail } from './build-mail.ts';
import { fitAgain, isFitted, keepFitting } from './fit.ts';

/** Shows a built e-mail in the size that fits, a long one's beginning first. Returns what ends that. */
export function showMail(mail: BuiltMail): () => void {
  const { root, content, rest } = mail;
  if (rest.length === 0) return keepFitting(root, content);
  // Or the page would be too short for a moment, and lose its place.
  root.style.minBlockSize = '300000px';
  const stopFitting = keepFitting(root, content);
  const steady = steadyPart(mail);
  root.style.minBlockSize = steady === Infinity ? '' : `${expectedHeight(content, rest)}px`;
  const stopWaiting = afterBeginning(content, steady, () => {
    mail.addRest();
    root.style.minBlockSize = '';
    fitAgain(content);
  });
  return () => {
    stopWaiting();
    stopFitting();
  };
}

/** Styles by which what comes last changes what comes first. */
const REACHES_BACK = /position\s*:\s*(?:absolute|fixed)|:(?:has|nth-last)/i;

/** In pixels from the top. */
function steadyPart({ html, content, rest }: BuiltMail): number {
  if (isFolded(rest)) return Infinity;
  // What does not fit makes all of the e-mail smaller.
  if (REACHES_BACK.test(html) || !isFitted(content, widestBox(html))) return 0;
  return steadyHeight(content, rest);
}
