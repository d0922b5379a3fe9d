/*
 * Tests `FramePart` with a child that throws until a flag is turned. The count `asked` takes the
 * place of whatever opens a real part.
 */
import { render, screen } from '@testing-library/react';
import { useState } from 'react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { Button } from '#web/foundation/ui/button.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { FramePart } from './frame-part.tsx';

test('a part that fails is missing alone, whoever asks is told, and the next press tries it again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let isBroken = true;
  function Part() {
    if (isBroken) throw new TypeError('Not a function');
    return <p>Here</p>;
  }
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
  // `asked` is still 0, so the part fails without a word.
  expect(screen.queryByText('That did not work. Try again.')).toBeNull();
  expect(screen.queryByText('This screen could not open')).toBeNull();
  // `asked` becomes 1 and the failure is told; `onMissing` then puts it back to 0. The next press
  // therefore makes it 1 again, which changes the boundary's `resetKey` and renders the part anew.
  open.click();
  await screen.findByText('That did not work. Try again.');
  isBroken = false;
  open.click();
  await screen.findByText('Here');
});
