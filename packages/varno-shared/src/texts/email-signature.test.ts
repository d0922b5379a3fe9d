/*
 * Builds one signature with and without a logo and checks its words in full and its HTML by
 * pieces.
 */
import { expect, test } from 'vitest';
import { buildEmailSignature } from './email-signature.ts';

const ann = {
  name: 'Ann <Lee>',
  title: 'Engineer',
  phone: '604 555 0100 ext. 3',
  mobile: null,
  email: 'ann@office.example',
  website: 'https://office.example/',
  tagline: null,
  disclaimer: 'Private.\nPlease delete.',
};
const logo = { src: 'cid:logo', width: 480, height: 120 };

// The spaces around the business name go, and the missing mobile and tagline leave no empty lines.
test('a signature reads well in words', () => {
  expect(buildEmailSignature(ann, { name: ' Office ' }, null).text).toBe(
    'Ann <Lee>\nEngineer, Office\nPhone: 604 555 0100 ext. 3\nEmail: ann@office.example\nWeb: office.example\n\nPrivate.\nPlease delete.',
  );
});

// The logo of 480 by 120 shrinks to 120 by 30. The extension is shown but not dialled. The
// disclaimer spans two columns beside a logo and one without.
test('and as HTML shows the logo small, dials numbers and is nobody’s code', () => {
  const { html } = buildEmailSignature(ann, { name: 'Office' }, logo);
  expect(html).toContain('Ann &lt;Lee&gt;');
  expect(html).toContain('href="tel:6045550100"');
  expect(html).toContain('href="https://office.example/"');
  expect(html).toContain('alt="Office" width="120" height="30"');
  expect(html).toContain('colspan="2"');
  expect(html).toContain('Private.<br>Please delete.');
  expect(buildEmailSignature(ann, { name: 'Office' }, null).html).toContain('colspan="1"');
});
