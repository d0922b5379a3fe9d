/*
 * Drives the address field and the client field as a person would, with `fetch` replaced by fixed
 * answers. Both fields leave their value to the parent, so small components here hold it in state.
 * What a list contains is read from the buttons on the page, since each address in it is a button
 * that removes it.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import type { CrmClientEmail } from '#shared/records/addresses.ts';
import { AddressListField } from './address-list-field.tsx';
import { CrmClientField, type LinkedClient } from './crm-client-field.tsx';

/**
 * Seven, of whom one is in the list in the second test: six are left, still more than the field
 * shows at once. The last has no name.
 */
const customers = ['Ann', 'Ben', 'Cem', 'Dora', 'Eve', 'Finn', ''].map((name, place) => ({
  name,
  email: `p${place}@mail.example`,
}));
/**
 * The id doubles as the name, so the two entries called Oak are one client with two addresses.
 */
const client = (id: string, email: string | null): CrmClientEmail => ({ id, name: id, email, url: `/${id}` });
const clients = [client('Oak', 'Oak@mail.example'), client('Oak', 'two@oak.example'), client('Elm', null)];

vi.stubGlobal('fetch', async (path: string) =>
  Response.json({ data: path.includes('/customers/suggest?q=mail') ? customers : clients }),
);
// `picked` is declared further down, which works because this function first runs after a test,
// when the whole module has been evaluated.
afterEach(() => picked.mockClear());

const picked = vi.fn();
/**
 * Each `render` gets a query client of its own, so no test sees answers cached by another.
 */
const withQueries = {
  wrapper: ({ children }: { children: React.ReactNode }) => (
    <QueryClientProvider client={new QueryClient()}>{children}</QueryClientProvider>
  ),
};

function Field({ start }: { start: string[] }) {
  const [list, setList] = useState<readonly string[]>(start);
  return (
    <AddressListField label="To" suggest crmConnected {...{ list }} onChange={setList} onCrmPicked={picked} />
  );
}
const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'To' });
const type = (value: string) => fireEvent.change(field(), { target: { value } });
/**
 * Goes by page order: the addresses in the list come first, by their labels, then whatever is
 * offered, by its text.
 */
const buttons = () =>
  screen.queryAllByRole('button').map(({ ariaLabel, textContent }) => ariaLabel ?? textContent);

test('addresses are added by Enter, a comma and leaving, and taken back by Backspace', () => {
  render(<Field start={[]} />, withQueries);
  for (const [typed, leave] of [
    ['Ann@mail.example', () => fireEvent.keyDown(field(), { key: 'Enter' })],
    ['ben@mail.example', () => fireEvent.keyDown(field(), { key: ',' })],
    ['cem@mail.example, dora@mail.example', () => fireEvent.blur(field())],
    ['half@', () => fireEvent.blur(field())],
  ] as const) {
    // A change event sets the whole text at once, so the comma between the third pair is part of
    // the text and not a key press. `half@` is no address yet: leaving the field keeps it there.
    type(typed);
    leave();
  }
  const added = ['ann', 'ben', 'cem', 'dora'].map((name) => `Remove ${name}@mail.example`);
  expect([field().value, buttons()]).toEqual(['half@', added]);
  // With text in the field Backspace belongs to the text, so the list stays as it was until the
  // field is empty.
  fireEvent.keyDown(field(), { key: 'Backspace' });
  expect(buttons()).toEqual(added);
  type('');
  fireEvent.keyDown(field(), { key: 'Backspace' });
  expect(buttons()).toEqual(added.slice(0, 3));
});

test('customers and clients are offered who are not in the list yet', async () => {
  render(<Field start={['p0@mail.example']} />, withQueries);
  type('mail');
  fireEvent.click(await screen.findByRole('button', { name: 'Ben, p1@mail.example' }));
  expect(buttons()).toEqual(['Remove p0@mail.example', 'Remove p1@mail.example']);

  type('oak');
  await screen.findByText('Elm, no email address');
  // Elm has no address and cannot be ticked, which is why two are counted.
  for (const box of screen.getAllByRole('checkbox')) fireEvent.click(box);
  fireEvent.click(screen.getByRole('button', { name: 'Add ticked (2)' }));
  expect(buttons().slice(2)).toEqual(['Remove oak@mail.example', 'Remove two@oak.example']);
  expect(picked).toHaveBeenCalledExactlyOnceWith(clients.slice(0, 2));
});

test('a client is found once, linked and unlinked', async () => {
  const Linking = () => {
    const [linked, setLinked] = useState<LinkedClient | null>(null);
    return <CrmClientField client={linked} onChange={setLinked} />;
  };
  render(<Linking />, withQueries);
  const search = () => screen.getByRole('textbox', { name: 'Search clients' });
  fireEvent.change(search(), { target: { value: 'oak' } });
  // Three entries came, but both Oak entries share an id and make one button.
  await waitFor(() => expect(buttons()).toEqual(['Oak', 'Elm']));
  fireEvent.click(screen.getByRole('button', { name: 'Oak' }));
  fireEvent.click(screen.getByRole('button', { name: 'Remove Oak' }));
  // Linking took the search off the page, so it comes back new and without the old text.
  expect(search()).toHaveProperty('value', '');
});
