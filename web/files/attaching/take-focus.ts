/** For the heading of a sheet. */
export const takeFocus = (heading: HTMLElement | null): void => heading?.focus();
