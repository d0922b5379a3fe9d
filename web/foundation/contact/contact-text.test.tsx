/*
 * Presses the buttons that `ContactText` draws and follows each press to its end: a registered
 * answerer, the link itself, or `location.assign`. Answerers and the waiting for them are kept
 * outside the component, so each test takes back what it registered.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { expectAnswerers, isOpeningAwaited, setContactChooser, setEmailHandler } from '../openers.ts';
import { ContactText } from './contact-text.tsx';

const goTo = vi.fn<(address: string) => void>();
let isLinkOpened = false;
/**
 * Sits on the window, so it runs after React's handlers and sees whether they held the link back.
 * It then stops the link itself, so that no test leaves its page.
 */
const openLink = (click: MouseEvent) => {
  isLinkOpened = !click.defaultPrevented;
  click.preventDefault();
};
beforeEach(() => {
  vi.stubGlobal('location', { assign: goTo });
  window.addEventListener('click', openLink);
});
afterEach(() => {
  vi.unstubAllGlobals();
  window.removeEventListener('click', openLink);
});

/** Whether the link that was pressed opens by itself. */
function press(name: string): boolean {
  fireEvent.click(screen.getByLabelText(name));
  return isLinkOpened;
}

test('calls, texts and e-mails go to who answers them in the app, else to the device', () => {
  render(<ContactText text="415-555-2671 x 12, ben@a.example" />);
  const number = '415-555-2671 x 12';
  expect(press(`Call ${number}`)).toBe(true);
  expect(press('Email ben@a.example')).toBe(true);
  // Texting is a button and no link, so what `press` returns says nothing here; the address
  // arrives at `goTo`, without the extension.
  press(`Text ${number}`);
  expect(goTo.mock.calls).toEqual([['sms:+14155552671']]);

  const older = vi.fn<() => void>();
  const choose = vi.fn<(kind: string, tel: string, shown: string) => void>();
  const write = vi.fn<(address: string) => void>();
  const leave = setContactChooser(older);
  const close = [setContactChooser(choose), setEmailHandler(write)];
  // Taking back the older chooser after a newer one came must leave the newer in place.
  leave();
  expect(press(`Call ${number}`)).toBe(false);
  expect(press('Email ben@a.example')).toBe(false);
  press(`Text ${number}`);
  expect(choose.mock.calls).toEqual([
    ['call', 'tel:+14155552671,12', number],
    ['text', 'tel:+14155552671,12', number],
  ]);
  expect(write.mock.calls).toEqual([['ben@a.example']]);
  expect(older).not.toHaveBeenCalled();

  for (const end of close) end();
  expect(press(`Call ${number}`)).toBe(true);
  // Still the one call from the first text: this last press was left to the link.
  expect(goTo).toHaveBeenCalledTimes(1);
});

test('what is pressed while the app begins waits for who answers it, and not for ever', () => {
  vi.useFakeTimers();
  render(<ContactText text="415-555-2671, ben@a.example" />);
  expectAnswerers(true);
  expect(press('Call 415-555-2671')).toBe(false);
  expect(press('Email ben@a.example')).toBe(false);
  expect(isOpeningAwaited.get()).toBe(true);
  const write = vi.fn<(address: string) => void>();
  const close = setEmailHandler(write);
  // The waiting e-mail is handed over as soon as its handler registers, while the call goes on
  // waiting for a chooser.
  expect(write.mock.calls).toEqual([['ben@a.example']]);
  vi.advanceTimersByTime(5000);
  // The link was already held back when it was pressed, so after the wait the number has to be
  // opened through `location.assign`.
  expect(goTo.mock.calls).toEqual([['tel:+14155552671']]);
  expect(isOpeningAwaited.get()).toBe(false);
  close();
  expect(press('Email ben@a.example')).toBe(true);
  vi.useRealTimers();
});
