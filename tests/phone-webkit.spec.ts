/** iPhones run WebKit, which lacks some of what other browsers have. */
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import { needProgram } from './support/programs.ts';
import { expect, test } from './support/test.ts';
import { openWebKit } from './support/webkit.ts';

test('in WebKit one reads and writes; the text box grows with the words, and nothing jumps', async ({
  server: { address },
}) => {
  // Asked for before anything is made, since the browser cannot be driven without its driver and a
  // display.
  needProgram('WebKitWebDriver', 'Xvfb');
  const organizationId = makeOrganization('Bakery');
  const [ann, ben] = [makePerson(organizationId, 'Ann', 'owner'), makePerson(organizationId, 'Ben')];
  const channel = makeConversation([ann, ben], { name: 'Kitchen' });
  talk(channel, ben.membershipId, 1);
  const webKit = await openWebKit(address, ann.token);
  try {
    await webKit.open(`/app/chat/${channel}`);
    const box = await webKit.find('main textarea');
    const text = () => webKit.run<string>('return document.body.innerText');
    await expect.poll(text).toContain('Message 1');
    const height = () => webKit.run<number>("return document.querySelector('main textarea').offsetHeight");
    await box.type('One');
    // The height with a single word in the box, against which both the growing and the shrinking
    // are measured.
    const before = await height();
    // The doubled backslash lets `\n` reach the script as two characters, which turns into a line
    // break there. `insertText` counts as typing, so the page gets its input events.
    await webKit.run(`
      const box = document.querySelector('main textarea');
      box.focus();
      document.execCommand('insertText', false, '\\nTwo\\nThree\\nFour');
    `);
    await expect.poll(height).toBeGreaterThan(before + 30);
    await (await webKit.find('button[aria-label="Send"]')).click();
    await expect.poll(text).toContain('Four');
    // Sending empties the box, which must also give back the height it had gained.
    await expect.poll(height).toBeLessThanOrEqual(before);

    // A page that stands at its end, where somebody goes on with a long text.
    await webKit.run(`
      document.body.insertAdjacentHTML('beforeend', '<div id="long" style="position: fixed; inset: 0; overflow: auto">' +
        '<p style="height: 3000px"></p><p><textarea style="--grows: 1"></textarea></p></div>');
      const box = document.querySelector('#long textarea');
      box.focus();
      box.textContent = 'A line\\n'.repeat(20);
    `);
    const place = () => webKit.run<number>("return document.querySelector('#long').scrollTop");
    // More than there is to scroll, so the browser stops at the end. Reading the value back gives
    // the real number to compare with.
    await webKit.run("document.querySelector('#long').scrollTop = 9999");
    const end = await place();
    // The twenty lines end with a line break, so the words go on the empty last line and the box
    // needs no more height. If it shrank for a moment while being measured, the layer would slip
    // up and `scrollTop` would change.
    await webKit.run("document.querySelector('#long textarea').append('And a word')");
    expect(await place()).toBe(end);
  } finally {
    // The browser is closed also when a check fails, as it would otherwise go on running.
    await webKit.close();
  }
});
