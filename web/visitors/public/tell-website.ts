/** Asks the page that holds this one. */
export const tellWebsite = (action: 'close' | 'unread' | 'read'): void =>
  window.parent.postMessage({ halvovarno: 'lc', action }, '*');
