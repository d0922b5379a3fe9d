/** A call goes on while people work. */
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { directWith } from './support/direct-with.ts';
import { type Colleague, expect, test } from './support/test.ts';

test.use(withDevices);
// Each page sends and shows sound all the while.
test.describe.configure({ timeout: 240_000 });

/**
 * Names otherwise match in part and without regard to case, so "Mute" would also find "Unmute".
 */
const button = ({ page }: Colleague, name: string) => page.getByRole('button', { name, exact: true });

test('whoever works on during a call sees the others in a corner, and mutes themselves over any dialog', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = await directWith(ann, ben);
  // Ben is not in the chat, so the call has to reach him on another page.
  await Promise.all([ann.page.goto(`/app/chat/${id}`), ben.page.goto('/app')]);
  await button(ann, 'Start a call').click();
  await button(ben, 'Accept').click();
  await button(ben, 'Turn camera on').click();

  // By keyboard the arrows lead to a choice, and only the space bar makes it.
  await button(ann, 'More options').press('Enter');
  const microphones = ann.page.getByRole('radiogroup', { name: 'Microphone' });
  const [first, second] = [microphones.getByRole('radio').first(), microphones.getByRole('radio').nth(1)];
  await expect(first).toBeChecked();
  await expectAccessible(ann.page);
  // The arrow moves the focus without choosing. The menu closes after the space bar, so it is
  // opened again below to see that the choice was kept.
  await first.press('ArrowDown');
  await expect(second).toBeFocused();
  await second.press('Space');
  await expect(microphones).toHaveCount(0);
  await button(ann, 'More options').click();
  await expect(second).toBeChecked();
  await ann.page.keyboard.press('Escape');

  await button(ann, 'Minimize').click();
  const corner = button(ann, 'Back to the video call');
  await corner.hover();
  await ann.page.mouse.down();
  // Four steps send moves in between, as a real drag does, instead of one leap.
  await ann.page.mouse.move(200, 600, { steps: 4 });
  await ann.page.mouse.up();
  // The button is let go at x 200, but the corner window must end up left of 100, so it goes on to
  // the edge by itself. That takes a moment, hence the repeated check.
  await expect.poll(async () => (await corner.boundingBox())?.x).toBeLessThan(100);
  await expectAccessible(ann.page);

  await button(ann, 'New channel').click();
  const name = ann.page.getByRole('dialog').getByRole('textbox').first();
  await name.fill('Half a name');
  const bar = ann.page.getByRole('region', { name: 'Call', exact: true });
  // The dialog for the new channel is still open here. The name in it is checked afterwards,
  // because muting must neither close nor empty it.
  await bar.getByRole('button', { name: 'Mute' }).click();
  await expect(ben.page.getByText('Muted')).toBeVisible();
  await expect(name).toHaveValue('Half a name');
  await button(ann, 'Return to call').click();
  await expect(ann.page.getByRole('dialog', { name: 'Call: Ben' })).toBeVisible();
  // The large view has to show the same state that was set in the small bar.
  await expect(button(ann, 'Unmute')).toBeVisible();
});
