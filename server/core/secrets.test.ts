/*
 * Seals texts with the server's own key and with one from the settings, and checks which can still
 * be opened after the settings change.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { seal, unseal } from './secrets.ts';
import { settings } from './settings.ts';

settings.data = mkdtempSync(join(tmpdir(), 'varno-keys-'));
afterAll(() => rmSync(settings.data, { recursive: true }));

test('a server without a key makes its own, and a key that is set later opens no less', () => {
  settings.secretKey = '';
  const first = seal('password');
  expect(unseal(first)).toBe('password');
  // The mask keeps the bits of group and others: 0o600 gives 0, 0o644 would give 0o044.
  expect(statSync(join(settings.data, 'secret.key')).mode & 0o077, 'for others').toBe(0);

  settings.secretKey = 'a long text';
  const second = seal('another one');
  expect([first, second].map(unseal)).toEqual(['password', 'another one']);
  settings.secretKey = '';
  expect(unseal(second)).toBeUndefined();
});
