/** While the person works on other screens. */
export const MinimizedCall = () => null;
