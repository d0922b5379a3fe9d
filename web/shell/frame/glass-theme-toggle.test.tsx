/*
 * Tests the toggle against the stored look, on a device that counts as dark.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { setDeviceLook, storedLook } from '#web/foundation/look/appearance.ts';
import { GlassThemeToggle } from './glass-theme-toggle.tsx';

beforeEach(() => {
  // Every media query matches, the one for a dark device included.
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  // Requests get an empty success, so no server is needed.
  vi.stubGlobal('fetch', async () => new Response(null, { status: 204 }));
});
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const isPressed = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-pressed');

test('choosing Glass on a dark device that the look follows also stops following it', () => {
  setDeviceLook({ theme: 'glass', followDevice: true });
  render(<GlassThemeToggle />);
  // The stored theme is `glass`, yet following the dark device makes `glassnight` the one shown.
  expect(isPressed('Glass Night')).toBe('true');
  press('Glass Night');
  expect(storedLook()).toMatchObject({ theme: 'glassnight', followDevice: true });
  press('Glass');
  // Had `followDevice` stayed true, the dark device would keep the night theme on.
  expect(storedLook()).toMatchObject({ theme: 'glass', followDevice: false });
  expect(isPressed('Glass')).toBe('true');
});

test('it is not there in other themes', () => {
  setDeviceLook({ theme: 'ink' });
  render(<GlassThemeToggle />);
  expect(screen.queryByRole('group')).toBeNull();
});
