/*
 * Renders `UnsentWords` to plain markup for one `email.new` card, once failed and once undone.
 * That kind is no reply, so `ReplyBoxLink` and its hooks never run and no router is needed around
 * it.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { UnsentWords } from './left-words.tsx';

test('the words of an email that could not go are still there to be copied', () => {
  const card = { kind: 'email.new', toName: 'Helen', to: 'helen@mail.example', body: 'We come on Monday.' };
  const shown = (status: string) => {
    const action = { id: 'a', kind: 'email.new', status, card } as unknown as SibboAction;
    return renderToStaticMarkup(<UnsentWords action={action} onLeave={() => {}} />);
  };
  expect(shown('failed')).toContain('We come on Monday.');
  // They wait as a draft.
  expect(shown('undone')).toBe('');
});
