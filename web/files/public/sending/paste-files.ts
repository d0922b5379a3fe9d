import type { ClipboardEvent } from 'react';

/** For a text box: pasted files go to `add`, everything else into the text. */
export const pasteFilesHandler =
  (add: (files: File[]) => void) =>
  (event: ClipboardEvent): void => {
    const { files, types } = event.clipboardData;
    // Office programs put a picture of the words beside them.
    const hasWords = types.includes('text/plain') && types.includes('text/html');
    if (files.length === 0 || hasWords) return;
    event.preventDefault();
    add([...files]);
  };
