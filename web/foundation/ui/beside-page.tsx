import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';

let place: HTMLElement | undefined;

/** An element beside the page: in one around it, such as the body, React would go through every key and every move of the mouse a second time. */
export function besidePage(): HTMLElement {
  if (!place?.isConnected) {
    place = document.createElement('div');
    place.style.display = 'contents';
    document.body.append(place);
  }
  return place;
}

/**
 * Draws what belongs to no place on the page, such as cards over it, or a dialog that a form opens: its own form could not stand
 * in that one.
 */
export const BesidePage = ({ children }: { children: ReactNode }) => createPortal(children, besidePage());
