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
    // Also hears of a text that was sent and is gone, or that came from elsewhere.
    const changes = new MutationObserver(() => grow(target));
    changes.observe(target, { childList: true, characterData: true, subtree: true });
    grow(target);
  };
  document.addEventListener('focusin', follow);
  document.addEventListener('input', follow);
}

function grow(box: HTMLTextAreaElement): void {
  box.style.blockSize = 'auto';
  const { offsetHeight, clientHeight, scrollHeight } = box;
  box.style.blockSize = `${scrollHeight + offsetHeight - clientHeight}px`;
}
