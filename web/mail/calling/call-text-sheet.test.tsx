/*
 * Tests the sheet through the same openers the rest of the app uses, `callNumber` and
 * `textNumber`. The sheet is drawn before each test, because it answers these openers only once it
 * is mounted. One test covers a remembered choice on the web, the other apps that fail to open on
 * a phone.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { getPreferredApp, setPreferredApp } from '#web/foundation/contact/choices.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { callNumber, textNumber } from '#web/foundation/openers.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { CallTextSheet } from './call-text-sheet.tsx';

/**
 * The part after the comma is an extension, which the links for texts must leave out.
 */
const TEL = 'tel:+16045550100,12';
/**
 * Keeps jsdom from opening anything and records the address instead. `mockClear` below forgets the
 * calls but keeps the null it returns.
 */
const opened = vi.spyOn(window, 'open').mockReturnValue(null);

beforeEach(() => {
  // Choices outlive the sheet, so one left by an earlier test would skip the sheet in the next.
  setPreferredApp('call', null);
  setPreferredApp('text', null);
  opened.mockClear();
  render(
    <ToastProvider>
      <CallTextSheet />
    </ToastProvider>,
  );
});

const link = (name: RegExp) => screen.getByRole('link', { name });

test('a choice for good opens at once the next time, for texts alone', async () => {
  act(() => textNumber(TEL, '604-555-0100'));
  expect(screen.getByRole('heading').textContent).toBe('Text 604-555-0100');
  expect(link(/Text message/).getAttribute('href')).toBe('sms:+16045550100');
  fireEvent.click(screen.getByRole('checkbox'));
  fireEvent.click(link(/WhatsApp/));
  // The sheet closes in a timeout after the click, so it is still there right after it.
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  act(() => textNumber(TEL, '604-555-0100'));
  expect(opened).toHaveBeenCalledWith('https://wa.me/16045550100', '_blank', 'noopener,noreferrer');
  expect(screen.queryByRole('dialog')).toBeNull();
  // Only the phone dials the extension.
  act(() => void callNumber(TEL, '604-555-0100'));
  // The choice was stored for texts, so a call still opens the sheet.
  expect(link(/Phone/).getAttribute('href')).toBe(TEL);
});

test('a business app that is gone is forgotten, and the person chooses again', async () => {
  const [quo, gone] = [
    { id: 'quo', name: 'Quo' },
    { id: 'line', name: 'Line 2' },
  ];
  // The first search finds both apps, later ones find one. That shows whether the sheet searches
  // again after a failure.
  const apps = vi.fn().mockResolvedValueOnce([gone, quo]).mockResolvedValue([quo]);
  const open = vi.fn((_kind: string, { id }: { id: string }) => Promise.resolve(id === 'quo'));
  pretendPhone({ platform: 'android', texting: { apps, open } });
  // An app that the faked `open` refuses, as it accepts just the id “quo”.
  setPreferredApp('call', { kind: 'app', id: 'dialpad', name: 'Dialpad' });
  act(() => void callNumber(TEL, '604-555-0100'));
  await screen.findByText('Dialpad could not be opened on this phone. Choose your calling app again.');
  expect(getPreferredApp('call')).toBeNull();
  // This app fails as well, and the list must come back without it.
  fireEvent.click(await screen.findByRole('button', { name: 'Line 2' }));
  await vi.waitFor(() => expect(screen.queryByRole('button', { name: 'Line 2' })).toBeNull());
  // Ticked here because the sheet clears the box whenever it opens anew, and the box appears
  // together with the list.
  fireEvent.click(await screen.findByRole('checkbox'));
  fireEvent.click(screen.getByRole('button', { name: 'Quo' }));
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(open).toHaveBeenLastCalledWith('call', { id: 'quo', name: 'Quo' }, TEL);
  expect(getPreferredApp('call')).toEqual({ kind: 'app', id: 'quo', name: 'Quo' });
});
