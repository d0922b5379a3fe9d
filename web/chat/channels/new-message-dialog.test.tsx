/*
 * Plays through the new message dialog against a stubbed fetch: search, take the first match with
 * Enter, twice over, then start the group and look at what was sent.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { renderInChat } from '../testing.tsx';
import { NewMessageDialog } from './new-message-dialog.tsx';

/**
 * Seven people, because the search field appears only with more than five. The names double as
 * membership ids, which keeps the expected request readable.
 */
const team = ['ann', 'Ben Brook', 'Cat Cole', 'Dan', 'Eve', 'Fay', 'Gus Cole'].map((name) => ({
  membershipId: name,
  name,
  guest: false,
}));

test('whoever types a name and Enter has chosen somebody, and goes on typing the next one', async () => {
  const asked: unknown[] = [];
  // Tells requests apart by their body: one with a body opens the conversation and is recorded,
  // one without gets the team.
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit = {}) => {
    if (body) asked.push(JSON.parse(body as string));
    return Response.json(body ? { id: 'c1' } : { data: team });
  });
  const onClose = vi.fn();
  renderInChat(<NewMessageDialog onClose={onClose} />);
  const search = await screen.findByLabelText('Find someone');
  // 'cole' fits both Cat Cole and Gus Cole, and the earlier one is taken; 'EV' finds Eve whatever
  // the case.
  for (const value of ['cole', 'EV']) {
    fireEvent.change(search, { target: { value } });
    fireEvent.keyDown(search, { key: 'Enter' });
    expect(search).toHaveProperty('value', '');
  }
  // Whoever is chosen stays in sight.
  fireEvent.change(search, { target: { value: 'nobody' } });
  expect(screen.getAllByRole('checkbox', { hidden: true, checked: true })).toHaveLength(2);
  expect(screen.getByText('No one called that.')).toBeDefined();
  fireEvent.click(screen.getByText('Start group'));
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(asked).toEqual([{ membershipIds: ['Cat Cole', 'Eve'] }]);
});
