/*
 * Runs the handle together with `useSidebarWidth` and reads the outcome from `aria-valuenow` and
 * local storage. The window's width and the stored value must be set before rendering, since the
 * hook reads the stored width once, on its first render.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { SidebarResizeHandle } from './sidebar-resize-handle.tsx';
import { useSidebarWidth } from './sidebar-width.ts';

function Handle() {
  const [width, setWidth] = useSidebarWidth();
  return <SidebarResizeHandle width={width} onChange={setWidth} />;
}

function openHandle(stored: string | null, windowWidth = 1600) {
  vi.stubGlobal('innerWidth', windowWidth);
  if (stored !== null) localStorage.setItem('varno.sidebar.width', stored);
  render(<Handle />);
  return screen.getByRole('separator');
}
const now = () => Number(screen.getByRole('separator').getAttribute('aria-valuenow'));
const stored = () => localStorage.getItem('varno.sidebar.width');

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
  document.documentElement.dir = '';
});

// The limit is 40% of the window, held between 220 and 440: a window of 1000 gives 400, while 500
// gives 200, which is raised to 220. 'wide' becomes NaN and '0' becomes 0, so both fall back to
// 268.
test.each([
  [null, 1600, 268],
  ['wide', 1600, 268],
  ['0', 1600, 268],
  ['500', 1600, 440],
  ['500', 1000, 400],
  ['500', 500, 220],
])('a stored width of %s in a window of %i is %i', (value, windowWidth, width) => {
  openHandle(value, windowWidth);
  expect(now()).toBe(width);
});

test('a window that grows again gives the sidebar its width back', () => {
  openHandle('430', 800);
  expect(now()).toBe(320);
  vi.stubGlobal('innerWidth', 1600);
  fireEvent(window, new Event('resize'));
  expect([now(), stored()]).toEqual([430, '430']);
});

test.each([
  ['ltr', 298, 284, 252],
  ['rtl', 238, 252, 284],
])('the handle moves with the pointer and the arrow keys (%s)', (dir, dragged, right, left) => {
  document.documentElement.dir = dir;
  const handle = openHandle(null);
  // The handle calls this on pointer down, and the DOM of the tests need not offer it.
  handle.setPointerCapture = () => {};
  fireEvent.pointerDown(handle, { clientX: 100 });
  fireEvent.pointerMove(handle, { clientX: 130 });
  fireEvent.pointerUp(handle);
  // After the release this move must change nothing, or the width would not stay at `dragged`.
  fireEvent.pointerMove(handle, { clientX: 300 });
  expect([now(), stored()]).toEqual([dragged, String(dragged)]);
  fireEvent.doubleClick(handle);
  // The default is kept as no entry at all, hence null and not '268'.
  expect([now(), stored()]).toEqual([268, null]);
  fireEvent.keyDown(handle, { key: 'ArrowRight' });
  expect(now()).toBe(right);
  fireEvent.doubleClick(handle);
  fireEvent.keyDown(handle, { key: 'ArrowLeft' });
  expect(now()).toBe(left);
});
