/*
 * Checks that a change refused because another window had switched organization is told by
 * `TellOfWaiting`, not by the failure toast of whoever asked.
 */
import { render, renderHook, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { ApiError, askAs } from '#web/foundation/api.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { TellOfWaiting } from './tell-of-waiting.tsx';

test('what another window’s change of organization stopped is told there, whoever asked for it', async () => {
  // The id given here has to match one in `organizations` below, or no name could be found for the
  // message.
  askAs('ann at the bakery', 'bakery');
  const { result } = renderHook(useFailureToast, { wrapper: ToastProvider });
  result.current(new ApiError(401, 'other_member', 'Somebody else is at work.'));
  expect(screen.queryByText('Somebody else is at work.')).toBeNull();
  const organizations = ['Bakery', 'Florist'].map((name) => ({ id: name.toLowerCase(), name }));
  // The page now stands in Florist. Were it still in Bakery, the refusal would stay untold until
  // the page turns.
  const me = { user: { id: 'ann' }, organization: organizations[1], organizations } as unknown as Me;
  render(
    <MeProvider me={me} refresh={async () => {}}>
      <ToastProvider>
        <TellOfWaiting />
      </ToastProvider>
    </MeProvider>,
  );
  expect(await screen.findByText(/What you wrote waits in Bakery\.$/)).toBeTruthy();
  askAs(undefined);
});
