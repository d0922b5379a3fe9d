/** Asks the page that holds this one. `begun` and `ended` tell it whether the visitor has a chat. */
export const tellWebsite = (action: 'close' | 'unread' | 'read' | 'begun' | 'ended'): void =>
  window.parent.postMessage({ halvovarno: 'lc', action }, '*');
