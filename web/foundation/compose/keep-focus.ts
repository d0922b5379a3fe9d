import type { SyntheticEvent } from 'react';

const stay = (event: SyntheticEvent) => event.preventDefault();

/** For buttons that work on a text box: pressing one leaves the focus and the selection there. */
export const keepFocusProps = { onPointerDown: stay, onMouseDown: stay };
