/*
 * Checks which key presses send, by stored choice and kind of device, and that a choice reaches
 * the device's storage and the components that show it. The module reads its stored choice while
 * it loads. So a test first sets storage and screen, then imports a fresh copy through `openPage`.
 */
import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

const realMatchMedia = window.matchMedia;
beforeEach(() => {
  localStorage.clear();
  // `openPage` puts its own function on the window, which would otherwise last into the next test.
  window.matchMedia = realMatchMedia;
});

/** The choice as a page finds it that opens now. */
async function openPage({ stored, touch = false }: { stored?: string; touch?: boolean } = {}) {
  if (stored) localStorage.setItem('varno.enter-sends', stored);
  window.matchMedia = (media) => Object.assign(realMatchMedia(media), { matches: touch });
  // Without this the import would return the copy loaded before, with the choice it had read then.
  vi.resetModules();
  return await import('./send-key.ts');
}

const presses = {
  Enter: {},
  'Shift+Enter': { shiftKey: true },
  'Ctrl+Enter': { ctrlKey: true },
  'Cmd+Enter': { metaKey: true },
  'Alt+Enter': { altKey: true },
  'Ctrl+Alt+Enter': { ctrlKey: true, altKey: true },
  'Ctrl+A': { key: 'a', ctrlKey: true },
  composing: { isComposing: true },
  'composing, in Safari': { keyCode: 229 },
};

// A touch screen without a choice sends with neither Enter nor Shift+Enter: Shift+Enter counts
// once the person has chosen it. An unknown stored value is treated like no choice.
test.each([
  ['a computer', {}, ['Enter']],
  ['a touch screen', { touch: true }, []],
  ['Enter, on a touch screen', { stored: 'enter', touch: true }, ['Enter']],
  ['Shift and Enter', { stored: 'shift-enter' }, ['Shift+Enter']],
  ['Shift and Enter, on a touch screen', { stored: 'shift-enter', touch: true }, ['Shift+Enter']],
  ['something unknown', { stored: 'yes' }, ['Enter']],
])('what sends with %s', async (_, device, expected) => {
  const { isSendKey } = await openPage(device);
  const sending = Object.entries(presses).flatMap(([name, press]) => {
    const nativeEvent = new KeyboardEvent('keydown', { key: 'Enter', ...press });
    return isSendKey({ nativeEvent }) ? [name] : [];
  });
  // Ctrl+Enter and Cmd+Enter send whatever the choice is. Presses with Alt, or while a word is
  // being composed, do not. The order is that of `presses`.
  expect(sending).toEqual([...expected, 'Ctrl+Enter', 'Cmd+Enter']);
});

test('a choice is kept, and followed in every window', async () => {
  const { useEnterSends, setEnterSends } = await openPage();
  const Shown = () => <output>{useEnterSends()}</output>;
  render(<Shown />);
  const shown = () => screen.getByRole('status').textContent;
  expect(shown()).toBe('enter');
  act(() => setEnterSends('shift-enter'));
  expect([shown(), localStorage.getItem('varno.enter-sends')]).toEqual(['shift-enter', 'shift-enter']);
  localStorage.setItem('varno.enter-sends', 'enter');
  // Browsers send this event to the other windows, not to the one that wrote, so the test plays
  // the other window by writing and dispatching itself.
  act(() => void dispatchEvent(new StorageEvent('storage', { key: 'varno.enter-sends' })));
  expect(shown()).toBe('enter');
});
