/*
 * Checks that choices outlive their page and that stored values which are broken or belong to the
 * other kind count as none. The stores read `localStorage` once, as their module loads, so storage
 * has to be filled before `openPage`.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => localStorage.clear());

/** The choices as a page finds them that opens now. */
async function openPage() {
  // Without this the import would return the module already loaded, with its stores as they were.
  vi.resetModules();
  return await import('./choices.ts');
}

test.each([
  ['call', '{"kind":"phone"}', true],
  ['call', '{"kind":"sms"}', false],
  ['text', '{"kind":"sms"}', true],
  ['text', '{"kind":"phone"}', false],
  ['text', '{"kind":"whatsapp"}', true],
  ['call', '{"kind":"app","id":"quo","name":"Quo"}', true],
  ['call', '{"kind":"app","id":"quo"}', false],
  ['call', 'phone', false],
  ['call', 'null', false],
] as const)('for a %s, %s counts: %s', async (kind, stored, counts) => {
  localStorage.setItem(`varno.${kind}-default`, stored);
  const { getPreferredApp } = await openPage();
  expect(getPreferredApp(kind)).toEqual(counts ? JSON.parse(stored) : null);
});

test('a choice stays on the device until it is taken back', async () => {
  const first = await openPage();
  first.setPreferredApp('call', { kind: 'whatsapp' });
  first.setContactButtons(false);
  const second = await openPage();
  expect(second.getPreferredApp('call')).toEqual({ kind: 'whatsapp' });
  expect(localStorage.getItem('varno.contact-buttons')).toBe('off');
  second.setPreferredApp('call', null);
  second.setContactButtons(true);
  // Both defaults are kept as missing keys, so taking the choices back leaves nothing behind.
  expect(localStorage).toHaveLength(0);
});
