/*
 * Drives a Send button with fake timers and notes in `told`, in order, whether it sent or opened
 * the choice of a time. `press` plays a whole mouse press of a given length, while the context
 * menu case fires its events one by one.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { useLongPressSchedule } from './use-long-press-schedule.ts';

// Vitest runs the returned function after each test, which brings the real timers back.
beforeEach(() => {
  vi.useFakeTimers();
  return () => void vi.useRealTimers();
});

function showButton(enabled = true) {
  const told: string[] = [];
  function Send() {
    const handlers = useLongPressSchedule(enabled, () => told.push('later'));
    return (
      <button type="button" onClick={() => told.push('sent')} {...handlers}>
        Send
      </button>
    );
  }
  render(<Send />);
  return { told, button: screen.getByRole('button') };
}

function press(button: HTMLElement, ms: number) {
  fireEvent.pointerDown(button);
  act(() => void vi.advanceTimersByTime(ms));
  fireEvent.pointerUp(button);
  // A count of 1 marks a mouse click; with 0 the hook would let it through as a keyboard click,
  // even after a long press.
  fireEvent.click(button, { detail: 1 });
}

test('a short press sends, a long one asks when', () => {
  const { told, button } = showButton();
  press(button, 549);
  press(button, 550);
  press(button, 100);
  expect(told).toEqual(['sent', 'later', 'sent']);
});

test('after the context menu was used, the keyboard still sends', () => {
  const { told, button } = showButton();
  fireEvent.pointerDown(button);
  fireEvent.contextMenu(button);
  // Had the context menu left the timer running, "later" would be told twice.
  act(() => void vi.advanceTimersByTime(1000));
  fireEvent.click(button, { detail: 0 });
  expect(told).toEqual(['later', 'sent']);
});

test('where nothing can be scheduled every press sends', () => {
  const { told, button } = showButton(false);
  press(button, 1000);
  expect(told).toEqual(['sent']);
});
