let place: HTMLElement | undefined;

/**
 * Where dialogs and cards are drawn that belong to no place on the page. It stands beside the page: in an element around it,
 * such as the body, React would go through every key and every move of the mouse a second time.
 */
export function besidePage(): HTMLElement {
  if (!place?.isConnected) {
    place = document.createElement('div');
    place.style.display = 'contents';
    document.body.append(place);
  }
  return place;
}
