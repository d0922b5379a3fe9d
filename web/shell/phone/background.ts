/** iPhones show the colour behind the page at its edges, so they are told which one that is. */
export function reportBackground(): void {
  const phone = window.webkit?.messageHandlers?.varnoBackground;
  if (!phone) return;
  const page = document.documentElement;
  let sent = '';
  const report = () => {
    const { backgroundColor } = getComputedStyle(page);
    const [r, g, b] =
      /^rgba?\(([^)]+)\)/
        .exec(backgroundColor)?.[1]
        ?.split(/[\s,/]+/)
        .map(Number) ?? [];
    if (r === undefined || g === undefined || b === undefined || backgroundColor === sent) return;
    sent = backgroundColor;
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- the phone has none
    phone.postMessage({ r, g, b });
  };
  // The styles follow a moment later.
  const reportSoon = () => requestAnimationFrame(report);
  report();
  new MutationObserver(reportSoon).observe(page, {
    attributeFilter: ['data-theme', 'data-look', 'class', 'style'],
  });
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', reportSoon);
}
