/*
 * Submits each form twice while `fetch` fails and once more with other words, and compares the
 * attempts that were sent. The form is unmounted after every round and gets a new query client, so
 * a `clientKey` that comes back must have been kept outside both. `sent` and `isLost` are shared
 * between the fake `fetch` and the rounds.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { MemoryRouter } from 'react-router';
import { afterEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { NewBoard } from '#web/boards/public/new-board.tsx';
import { ClientLinkPanel } from '#web/crm/public/client-link-panel.tsx';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { ReportForm } from './report/report-form.tsx';

// Code that waits through `sleep` goes on at once, so the test does not sit through pauses.
vi.mock('#web/foundation/sleep.ts', () => ({ sleep: async () => {} }));
afterEach(() => {
  vi.unstubAllGlobals();
  // Inside `act`, so that state updates which the wipe sets off are done before the next test.
  act(wipeDevice);
});

const sidebar = { channels: [{ id: 'tea', kind: 'channel', title: 'tea' }], direct: [] };
const customer = { name: 'Helen', email: 'helen@mail.example' };
const ticket = {
  id: 't1',
  crm: 'connected',
  client: null,
  customer,
  suggestions: [],
  can: { discuss: true },
};

/**
 * `first` names a button to press before the field is there, and `sends` is the end of the address
 * that takes the form's attempt.
 */
type Form = {
  shown: ReactNode;
  field: RegExp;
  submit: string;
  first?: string;
  sends: string;
  /** With other words, once it was opened again. */
  isAnother?: true;
};
const forms: [string, Form][] = [
  [
    'a board',
    {
      shown: <NewBoard open onClose={() => {}} onMade={() => {}} />,
      first: 'Kanban',
      field: /^Board name/,
      submit: 'Start board',
      sends: '/boards',
      isAnother: true,
    },
  ],
  [
    'a client',
    {
      shown: <ClientLinkPanel ticket={ticket as unknown as Ticket} onDone={() => {}} />,
      field: /^Or add them/,
      submit: 'Add client',
      sends: '/client',
    },
  ],
  [
    'a report',
    {
      shown: <ReportForm screenshot={null} onClose={() => {}} />,
      field: /^What went wrong/,
      submit: 'Send',
      sends: '/bug-reports',
    },
  ],
];

test.each(forms)(
  '%s whose answer was lost is the same one when its form was closed and opened again',
  async (_, form) => {
    const sent: Attempt[] = [];
    let isLost = true;
    vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
      // Whatever is not the form's own submission is answered with the sidebar's data, including
      // requests without a body.
      if (!address.endsWith(form.sends) || !body) return Response.json(sidebar);
      const request = JSON.parse(body as string) as Attempt & { create?: Attempt };
      // Some bodies carry the attempt under `create`, others are the attempt. It is noted before
      // the failure below, as a request whose answer is lost has still been sent.
      sent.push(request.create ?? request);
      if (isLost) throw new TypeError('Failed to fetch');
      return Response.json({ id: 'made', number: 1 });
    });
    const send = async (words: string) => {
      // A round may send more than one request, so all that came after this count are returned.
      const before = sent.length;
      const { unmount } = render(
        <QueryClientProvider client={new QueryClient()}>
          <MeProvider
            me={
              {
                user: { id: 'ann' },
                membership: { id: 'ann at work', permissions: ['varno.manage'] },
              } as unknown as Me
            }
            refresh={async () => {}}
          >
            <MemoryRouter>{form.shown}</MemoryRouter>
          </MeProvider>
        </QueryClientProvider>,
      );
      if (form.first) fireEvent.click(await screen.findByRole('button', { name: new RegExp(form.first) }));
      fireEvent.change(screen.getByLabelText(form.field), { target: { value: words } });
      const button = screen.getByRole<HTMLButtonElement>('button', { name: form.submit });
      await vi.waitFor(() => expect(button.disabled).toBe(false));
      fireEvent.click(button);
      // A lost answer has to show as an alert before the form closes. After a success it is enough
      // that something was sent.
      if (isLost) await screen.findByRole('alert');
      else await vi.waitFor(() => expect(sent.length).toBeGreaterThan(before));
      // Lets updates that are still pending finish while the form is mounted.
      await act(async () => {});
      unmount();
      return sent.slice(before);
    };
    // The second round starts after the first has unmounted, with the same words, so all keys
    // together must come down to one.
    const lost = [...(await send('First words')), ...(await send('First words'))];
    const keys = [...new Set(lost.map(({ clientKey }) => clientKey))];
    expect(keys).toHaveLength(1);
    isLost = false;
    const [next] = await send('Other words');
    expect(keys).not.toContain(next?.clientKey);
    // Other words get a new key in every form. Where `isAnother` is not set, the attempt also
    // names the lost key that it stands in for; a board names none.
    expect(next?.insteadOf).toEqual(form.isAnother ? [] : keys);
  },
);
