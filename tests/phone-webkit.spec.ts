/** iPhones run WebKit, which lacks some of what other browsers have. */
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { needProgram } from './support/programs.ts';
import { expect, test } from './support/test.ts';
import { openWebKit } from './support/webkit.ts';

test('in WebKit one reads and writes, and the text box grows with the words', async ({
  server: { address },
}) => {
  needProgram('WebKitWebDriver', 'Xvfb');
  const organizationId = makeOrganization('Bakery');
  const [ann, ben] = [makePerson(organizationId, 'Ann', 'owner'), makePerson(organizationId, 'Ben')];
  const channel = makeConversation([ann, ben], { name: 'Kitchen' });
  const send = await fetch(`${address}/api/v1/chat/conversations/${channel}/messages`, {
    method: 'POST',
    headers: { authorization: `Bearer ${ben.token}`, 'x-ketto-request': '1' },
    body: JSON.stringify({ text: 'The oven is hot', clientKey: crypto.randomUUID() }),
  });
  expect(send.status).toBe(200);
  const webKit = await openWebKit(address, ann.token);
  try {
    await webKit.open(`/app/chat/${channel}`);
    const box = await webKit.find('main textarea');
    const text = () => webKit.run<string>('return document.body.innerText');
    await expect.poll(text).toContain('The oven is hot');
    const height = () => webKit.run<number>("return document.querySelector('main textarea').offsetHeight");
    await box.type('One');
    const before = await height();
    await webKit.run(`
      const box = document.querySelector('main textarea');
      box.focus();
      document.execCommand('insertText', false, '\\nTwo\\nThree\\nFour');
    `);
    await expect.poll(height).toBeGreaterThan(before + 30);
    await (await webKit.find('button[aria-label="Send"]')).click();
    await expect.poll(text).toContain('Four');
    await expect.poll(height).toBeLessThanOrEqual(before);
  } finally {
    await webKit.close();
  }
});
