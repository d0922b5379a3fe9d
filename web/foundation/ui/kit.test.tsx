/*
 * Renders the shared interface parts into a test DOM and checks what a person would see, hear
 * announced or have the focus on. The clock is faked for each test, so waiting is done by `pass`,
 * which moves it by hand. Where a test is about a change, it renders once and then calls
 * `rerender`, so the same mounted component lives through the new props and its effects run as
 * they would in the app.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import { ApiError } from '../api.ts';
import { CompanyElsewherePicker } from './companies-elsewhere.tsx';
import { errorText, UserError } from './errors.ts';
import { TextField } from './fields.tsx';
import { SkeletonRows } from './loading.tsx';
import { Modal } from './modal.tsx';
import { ErrorNotice } from './notice.tsx';
import { OverEverything, showOverEverything } from './over-everything.tsx';
import { Tabs } from './tabs.tsx';
import { ToastProvider, useToast } from './toasts.tsx';

beforeEach(() => vi.useFakeTimers());
// The direction sits on the document itself, which outlives a test: without the reset, the
// right-to-left case of the tabs would turn the arrows round in later tests.
afterEach(() => {
  vi.useRealTimers();
  document.documentElement.dir = '';
});

/**
 * Inside `act`, state that a timer sets is rendered before the next `expect` looks. `void` drops
 * the return value, so that the callback gives `act` nothing back.
 */
function pass(ms: number) {
  act(() => void vi.advanceTimersByTime(ms));
}

function ToastButtons() {
  const toast = useToast();
  const undo = { label: 'Undo', onClick: () => toast('Undone') };
  return (
    <>
      <button type="button" onClick={() => toast('fine')}>
        ok
      </button>
      <button type="button" onClick={() => toast('failed', 'error')}>
        error
      </button>
      <button type="button" onClick={() => toast('undoable', 'error', undo)}>
        action
      </button>
    </>
  );
}

const raise = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * Reads the second node of each toast, in the order of the DOM; whatever stands before and after
 * the message is left out of the comparison.
 */
const toasts = () =>
  [...screen.getByRole('status').children].map((toast) => toast.firstChild?.nextSibling?.textContent);

test('three toasts at most, each as long as it takes to read or to act', () => {
  render(<ToastButtons />, { wrapper: ToastProvider });
  // Four are raised where three fit, so the "fine" from the first press is gone, and the one left
  // at the end is from the last press.
  for (const name of ['ok', 'action', 'error', 'ok']) raise(name);
  expect(toasts()).toEqual(['undoable', 'failed', 'fine']);
  pass(4000);
  expect(toasts()).toEqual(['undoable', 'failed']);
  pass(3000);
  expect(toasts()).toEqual(['undoable']);
  // 4000 + 3000 + 2999 = 9999 ms since it was raised: the toast with an action must still be there
  // to be pressed. "fine" had gone by 4000 and "failed" by 7000.
  pass(2999);
  raise('Undo');
  expect(toasts()).toEqual(['Undone']);
});

test('a placeholder appears only when one has to wait', () => {
  const { container } = render(<SkeletonRows rows={2} />);
  const rows = () => container.querySelectorAll('[aria-hidden]').length;
  // One millisecond short of the 300 that the placeholder waits; the next step lands exactly on
  // it.
  pass(299);
  expect(rows()).toBe(0);
  pass(1);
  expect(rows()).toBe(2);
});

test('whoever waits without a connection is told, until it is back', () => {
  const connection = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  render(<SkeletonRows />);
  // The message waits for the same 300 ms as the rows, so it would not be there yet without this.
  pass(300);
  expect(screen.getByText(/^You are offline\./)).toBeTruthy();
  // Restored before the event, so that whatever reads the property in answer to it no longer gets
  // the mocked `false`.
  connection.mockRestore();
  act(() => void dispatchEvent(new Event('online')));
  expect(screen.queryByText(/^You are offline\./)).toBeNull();
});

// With two tabs each walk also passes an end. Left to right: from a to b, on past the end to a,
// then back past the beginning to b. In `rtl` the left arrow goes forward, and the second right
// arrow wraps from a to b.
test.each([
  ['', ['ArrowRight', 'ArrowRight', 'ArrowLeft'], ['b', 'a', 'b']],
  ['rtl', ['ArrowLeft', 'ArrowRight', 'ArrowRight'], ['b', 'a', 'b']],
])('arrows walk round the tabs as they are seen (%s)', (direction, keys, expected) => {
  document.documentElement.dir = direction;
  function Views() {
    const [view, setView] = useState('a');
    const tabs = ['a', 'b'].map((value) => ({ value, label: value }));
    return <Tabs label="Show" value={view} onChange={setView} tabs={tabs} />;
  }
  render(<Views />);
  const walked = keys.map((key) => {
    // The selected tab is looked up anew for each key, since the focus and the selection have to
    // move together.
    fireEvent.keyDown(screen.getByRole('tab', { selected: true }), { key });
    expect(document.activeElement).toBe(screen.getByRole('tab', { selected: true }));
    return document.activeElement?.textContent;
  });
  expect(walked).toEqual(expected);
});

test('a field is described by its hint and its error, as far as there are any', () => {
  // Gives `aria-invalid`, then a pair for each id in `aria-describedby`: what is left of the id
  // without the field's own, and the text found there. An id that points nowhere would show as
  // `undefined`.
  const field = () => {
    const { ariaInvalid, id } = screen.getByLabelText<HTMLInputElement>('Phone');
    const ids = screen.getByLabelText('Phone').getAttribute('aria-describedby')?.split(' ') ?? [];
    return [
      ariaInvalid,
      ...ids.map((one) => [one.replace(id, ''), document.getElementById(one)?.textContent]),
    ];
  };
  const { rerender } = render(<TextField label="Phone" />);
  expect(field()).toEqual([null]);
  rerender(<TextField label="Phone" hint="Yours" error="Too short" />);
  expect(field()).toEqual(['true', ['-hint', 'Yours'], ['-err', 'Too short']]);
});

test('each new error takes the focus', () => {
  const { rerender } = render(<ErrorNotice error={null} />);
  expect(screen.queryByRole('alert')).toBeNull();
  for (const error of [new UserError('Choose a name.'), new UserError('Choose another name.')]) {
    // Without this the second round would pass on the focus left over from the first.
    (document.activeElement as HTMLElement).blur();
    rerender(<ErrorNotice error={error} />);
    expect(document.activeElement?.textContent).toBe(error.message);
  }
});

test('only messages written for people are shown to them', () => {
  const errors = [
    new ApiError(0, 'network', 'No connection.'),
    new UserError('Too long.'),
    new TypeError('x.y'),
  ];
  expect(errors.map(errorText)).toEqual([
    'No connection.',
    'Too long.',
    'Something went wrong. Please try again.',
  ]);
});

test('a company from another app can be taken over', () => {
  const company: CompanyElsewhere = {
    product: 'crm',
    orgId: '7',
    name: 'Marlow & Finch',
    productName: 'Halvo CRM',
    address: 'Unit 4\nMill Lane 2\n\nWestbridge\n',
    phone: '',
    email: '',
    website: '',
    timezone: '',
  };
  const choose = vi.fn();
  const { rerender, container } = render(<CompanyElsewherePicker companies={[]} onChoose={choose} />);
  expect(container.textContent).toBe('');
  rerender(<CompanyElsewherePicker companies={[company]} onChoose={choose} />);
  // The order matters: the company from elsewhere comes first, and the choice to take none comes
  // last and is checked from the start.
  const [theirs, fresh] = screen.getAllByRole<HTMLInputElement>('radio');
  expect(theirs?.parentElement?.textContent).toBe('Marlow & FinchHalvo CRM · Mill Lane 2, Westbridge');
  expect([theirs?.value, fresh?.checked]).toEqual(['crm:7', true]);
  // This one goes first because `fresh` is checked already, and a click on a checked radio changes
  // nothing. Going back to `fresh` must report `null`, not the company again.
  if (theirs) fireEvent.click(theirs);
  if (fresh) fireEvent.click(fresh);
  expect(choose.mock.calls).toEqual([[company], [null]]);
});

test('what has to be answered shows over dialogs, and also when it comes as one closes', () => {
  const card = (
    <OverEverything>
      <p ref={showOverEverything} popover="manual">
        Somebody calls
      </p>
    </OverEverything>
  );
  const dialog = (
    <Modal open onDismiss={() => {}} labelledBy="title">
      <h2 id="title">A dialog</h2>
    </Modal>
  );
  const shown = () => {
    const it = screen.getByText('Somebody calls');
    return [it.closest('dialog') !== null, it.style.display];
  };
  const { rerender } = render(<>{dialog}</>);
  // The dialog was open before the card came, so its place is known and the card is rendered into
  // it.
  rerender(
    <>
      {dialog}
      {card}
    </>,
  );
  expect(shown()).toEqual([true, 'block']);
  rerender(<>{dialog}</>);
  // The dialog goes in the same render that brings the card. The card may first be put into the
  // closing dialog, and has to end up outside of it, shown.
  rerender(
    <>
      {false}
      {card}
    </>,
  );
  expect(shown()).toEqual([false, 'block']);
});

test.each([
  ['once it is pressed there', true],
  ['as the dialog opens, such as a call', false],
])(
  'whoever leaves a dialog goes on at the heading of the page when what opened it has gone %s',
  async (_, staysFirst) => {
    // `isThere` is the button that opened the dialog. The heading has a `tabIndex` because the
    // search for a place to go on takes only such headings.
    const page = (isThere: boolean, isOpen: boolean) => (
      <>
        <h1 tabIndex={-1}>Ticket</h1>
        {isThere && <button type="button">Delete</button>}
        <Modal open={isOpen} onDismiss={() => {}} labelledBy="title">
          <h2 id="title">Delete it?</h2>
        </Modal>
      </>
    );
    const { rerender } = render(page(true, false));
    screen.getByText('Delete').focus();
    // In the first case the button still has the focus as the dialog opens and is noted as the
    // place to return to. In the second it goes in this very render, so the dialog finds the focus
    // on the body.
    rerender(page(staysFirst, true));
    rerender(page(false, false));
    // Polled, since a closing dialog passes the focus on in a microtask, after the render has
    // returned.
    await expect.poll(() => document.activeElement).toBe(screen.getByText('Ticket'));
  },
);
