/*
 * Checks which items a click yields and how selected text becomes a page, without opening a menu
 * or a window. Each case overrides a few fields of a click on nothing in particular, and the
 * resulting items are reduced to short names that can be compared.
 */
import { expect, it, vi } from 'vitest';
import { contextMenuItems, selectionPage } from './context-menu.ts';

const nothing = {
  isEditable: false,
  misspelledWord: '',
  dictionarySuggestions: [] as string[],
  selectionText: '',
  linkURL: '',
  editFlags: { canCut: false, canPaste: false },
};
const actions = {
  copyLinkLabel: 'Copy link address',
  printSelectionLabel: 'Print selection',
  replaceMisspelling: vi.fn(),
  copyLink: vi.fn(),
  printSelection: vi.fn(),
};
/**
 * canCut is true here, yet cut stays disabled as long as nothing is selected.
 */
const field = { isEditable: true, editFlags: { canCut: true, canPaste: true } };
/**
 * One more than the menu takes, so 'six' must not appear.
 */
const suggestions = ['one', 'two', 'three', 'four', 'five', 'six'];

/** `-` for a separator, brackets around what cannot be chosen. */
const shown = (clicked: Partial<typeof nothing>) =>
  contextMenuItems({ ...nothing, ...clicked }, actions).map(({ type, role, label, enabled }) => {
    // An item of the menu has a label or a role; a separator has only its type.
    const name = label ?? role ?? (type === 'separator' ? '-' : '?');
    return enabled === false ? `(${name})` : name;
  });

it.each([
  ['plain text', {}, ['selectAll']],
  ['an empty field', field, ['(cut)', '(copy)', 'paste', '-', 'selectAll']],
  [
    'a misspelled word',
    { ...field, misspelledWord: 'oen', dictionarySuggestions: suggestions },
    ['one', 'two', 'three', 'four', 'five', '-', '(cut)', '(copy)', 'paste', '-', 'selectAll'],
  ],
  ['a selection of spaces', { selectionText: ' \n' }, ['selectAll']],
  [
    'a selected link',
    { selectionText: 'Here', linkURL: 'HTTPS://example.com' },
    ['copy', '-', 'Copy link address', '-', 'selectAll', '-', 'Print selection'],
  ],
  ['an address', { linkURL: 'mailto:ana@example.com' }, ['selectAll']],
])('offers what %s needs', (_what, clicked, expected) => {
  expect(shown(clicked)).toEqual(expected);
});

it('prints markup as the characters that it is made of', () => {
  // The '&' of the text's own '&amp;' is escaped too, so the paper shows '&amp;' and not a bare
  // '&'.
  expect(selectionPage('a <script>&amp;</script>')).toContain('a &lt;script&gt;&amp;amp;&lt;/script&gt;');
});
