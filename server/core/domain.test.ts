/*
 * Checks that `inOrder` puts areas behind those named in `after`, and that an unknown name, a
 * circle and a doubled name each throw.
 */
import { expect, test } from 'vitest';
import { inOrder } from './domain.ts';

test('areas come after those that they name, and a mistake there is told by its names', () => {
  const areas = [{ name: 'chat', after: ['tickets', 'people'] }, { name: 'mail' }, { name: 'people' }];
  const tickets = { name: 'tickets', after: ['mail'] };
  const order = inOrder([...areas, tickets]).map(({ name }) => name);
  // Chat is taken first, which pulls in tickets, which pulls in mail; people follows.
  expect(order).toEqual(['mail', 'tickets', 'people', 'chat']);

  expect(() => inOrder(areas)).toThrow(
    'chat comes after tickets, which no area is called. There are: chat, mail, people.',
  );
  expect(() => inOrder([...areas, { name: 'tickets', after: ['chat'] }])).toThrow('chat, tickets, chat');
  expect(() => inOrder([...areas, tickets, { name: 'mail' }])).toThrow('have the same name');
});
