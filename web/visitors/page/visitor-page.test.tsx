/*
 * Checks where the keyboard focus goes as VisitorPage changes phase. The phases are put straight
 * into the store, without calling load.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { VisitorPage as Page } from '#shared/records/live-chat.ts';
import { openVisitorChat, type VisitorChat } from './visitor-chat.ts';
import { VisitorPage } from './visitor-page.tsx';

const page = {
  name: 'Service',
  greeting: 'Hello!',
  askName: 'off',
  askEmail: 'optional',
  questions: [],
  open: true,
  design: { window: { quickStarts: [] } },
} as unknown as Page;

test('a visitor goes on by keyboard where the page wants something of them', () => {
  const chat = openVisitorChat('focus', undefined);
  const show = (part: Partial<VisitorChat>) => act(() => chat.store.set((shown) => ({ ...shown, ...part })));
  render(<VisitorPage chat={chat} />);
  show({ page, phase: 'start' });
  // Nothing has been pressed yet, so the start screen must leave the focus alone.
  expect(document.activeElement).toBe(document.body);
  show({ phase: 'chat' });
  show({ phase: 'start', refused: { path: 'email', message: 'Not an address.' } });
  expect(document.activeElement).toBe(screen.getByLabelText(/^Email/));
  show({ phase: 'ended', refused: null });
  const again = screen.getByRole('button', { name: 'Start a new chat' });
  // fireEvent.click does not move the focus, so the button gets it by hand. The press sets
  // hasPressed, which reaches the start screen as takesFocus.
  again.focus();
  fireEvent.click(again);
  expect(document.activeElement).toBe(screen.getByLabelText('Your message to Service'));
});
