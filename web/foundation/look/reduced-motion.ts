/** Whether the person or their system wants stillness. Styles ask the motion tokens instead. */
export const prefersReducedMotion = (): boolean =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ||
  document.documentElement.dataset.motion === 'still';
