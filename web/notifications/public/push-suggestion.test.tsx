/*
 * Renders the suggestion below a page head, dismisses it from a focused button, and checks that
 * focus lands on the page's heading rather than being lost with the removed button.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { catchLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { PushSuggestion } from './push-suggestion.tsx';

vi.mock('../browser/use-web-push.ts', () => ({
  useWebPush: () => ({ available: true, serverReady: true, on: false, permission: 'default' }),
}));

test('whoever puts the offer off by the keyboard goes on at the top of the page', async () => {
  catchLostFocus();
  render(
    <QueryClientProvider client={new QueryClient()}>
      <PageHead title="My work" />
      <PushSuggestion />
    </QueryClientProvider>,
  );
  const button = screen.getByRole('button', { name: 'Not now' });
  // fireEvent.click does not move focus, so the button must hold it before it disappears.
  button.focus();
  fireEvent.click(button);
  expect(screen.queryByRole('button', { name: 'Not now' })).toBeNull();
  // Polled, so focus may arrive after the click handler has returned.
  await expect.poll(() => document.activeElement).toBe(screen.getByRole('heading', { name: 'My work' }));
});
