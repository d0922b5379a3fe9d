import { render, screen } from '@testing-library/react';
import { useState } from 'react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { FramePart } from './frame-part.tsx';

test('a part that cannot be fetched is missing alone, whoever asks is told, and the next press fetches it again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let isOffline = true;
  const Part = onDemand(async () => {
    if (isOffline) throw new TypeError('Failed to fetch');
    return () => <p>Here</p>;
  });
  function Frame() {
    const [asked, setAsked] = useState(0);
    return (
      <>
        <Button onClick={() => setAsked((times) => times + 1)}>Open</Button>
        <FramePart asked={asked} onMissing={() => setAsked(0)}>
          <Part />
        </FramePart>
      </>
    );
  }
  render(
    <MemoryRouter>
      <ToastProvider>
        <Frame />
      </ToastProvider>
    </MemoryRouter>,
  );
  const open = await screen.findByRole('button', { name: 'Open' });
  await vi.waitFor(() => expect(console.error).toHaveBeenCalled());
  expect(screen.queryByText('That did not work. Try again.')).toBeNull();
  open.click();
  await screen.findByText('That did not work. Try again.');
  isOffline = false;
  open.click();
  await screen.findByText('Here');
});
