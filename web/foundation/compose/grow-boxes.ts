/**
 * Text boxes that grow with their text say so in their styles: `field-sizing: content`, and `--grows: 1` for browsers that do
 * not know this, such as those of iPhones. There they get it from here.
 */
export function growBoxes(): void {
  const followed = new WeakSet<HTMLTextAreaElement>();
  const follow = ({ target }: Event) => {
    if (!(target instanceof HTMLTextAreaElement) || followed.has(target)) return;
    if (!getComputedStyle(target).getPropertyValue('--grows')) return;
    followed.add(target);
    const growNow = () => grow(target);
    // Also hears of a text that was sent and is gone, or that came from elsewhere.
    new MutationObserver(growNow).observe(target, { childList: true, characterData: true, subtree: true });
    // Its lines break elsewhere once a phone is turned, and a box that filled the window comes back.
    new ResizeObserver(growNow).observe(target);
    growNow();
  };
  document.addEventListener('focusin', follow);
  document.addEventListener('input', follow);
}

function grow(box: HTMLTextAreaElement): void {
  const { style, parentElement: around } = box;
  if (!around || box.closest('[data-full-screen]')) {
    style.blockSize = '';
    return;
  }
  // While it is measured nothing around it may move: lists and pages that stand at their end would lose their place.
  around.style.minBlockSize = `${around.offsetHeight}px`;
  style.blockSize = 'auto';
  const { offsetHeight, clientHeight, scrollHeight } = box;
  style.blockSize = `${scrollHeight + offsetHeight - clientHeight}px`;
  around.style.minBlockSize = '';
}
