/** What jsdom lacks of a browser, as far as components need it to show themselves in unit tests. */
import { cleanup, configure } from '@testing-library/react';
import { afterEach } from 'vitest';

afterEach(cleanup);

// What the tests of another file kept there.
localStorage.clear();
sessionStorage.clear();

// A busy machine takes its time; a test that passes does not wait longer for it.
configure({ asyncUtilTimeout: 4000 });

window.matchMedia = (media) => Object.assign(new EventTarget(), { media, matches: false }) as MediaQueryList;

// Nothing has a size there, or is in sight.
class SeesNothing {
  observe() {}
  unobserve() {}
  disconnect() {}
}
Object.assign(window, { ResizeObserver: SeesNothing, IntersectionObserver: SeesNothing });

Object.assign(Blob.prototype, {
  stream(this: Blob) {
    return new ReadableStream({
      start: async (stream) => {
        stream.enqueue(new Uint8Array(await this.arrayBuffer()));
        stream.close();
      },
    });
  },
});

Object.assign(window, { visualViewport: null, CSS: { supports: () => true } });

Object.assign(HTMLElement.prototype, {
  showPopover(this: HTMLElement) {
    if (!this.isConnected) throw new DOMException('It is in no page.', 'InvalidStateError');
    this.style.display = 'block';
  },
  hidePopover(this: HTMLElement) {
    this.style.display = '';
  },
});

Object.assign(HTMLDialogElement.prototype, {
  showModal(this: HTMLDialogElement) {
    this.open = true;
  },
  close(this: HTMLDialogElement) {
    this.open = false;
  },
});
