/** A `ref` for what goes from a row while somebody uses it, such as the form that edits it: they go on from the row. */
export function leaveFocusInRow(element: HTMLElement | null): () => void {
  const row = element?.closest('li');
  return () => {
    if (!element?.contains(document.activeElement)) return;
    // Once the row is as it will be: it hears of the focus, and gets its buttons. Something else may have taken it.
    queueMicrotask(() => {
      if (document.activeElement === document.body) row?.focus({ preventScroll: true });
    });
  };
}
