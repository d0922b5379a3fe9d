/** “Sibbo’s memory”: what people read there, add, change and let it forget. */
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * Turns `ketto-ai` on before the page loads; both callers are owners. `row`, `button` and `newOne`
 * are looked up afresh at each use, so they still work after a reload, while `tab` clicks at once
 * and has to be awaited.
 */
async function openMemory({ page, api }: Colleague) {
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await page.goto('/app/sibbo-memory');
  return {
    page,
    tab: (name: string) => page.getByRole('tab', { name }).click(),
    row: (text: string) => page.getByRole('listitem').filter({ hasText: text }),
    // The name says nothing of which memory is meant. The tests keep one memory on show at a time,
    // because two “Forget” buttons would make the click fail.
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    newOne: page.getByLabel('Something Sibbo should remember about you'),
  };
}

test('what somebody adds is kept, and what they were typing is there again after a look elsewhere', async ({
  team,
}) => {
  const ann = await team.join('Ann', 'owner');
  const { page, tab, row, button, newOne } = await openMemory(ann);
  // An address is refused while it is being typed: the reason appears and “Add” is off, so nothing
  // is sent.
  await newOne.fill('Write to ann@mail.example');
  await expect(page.getByText('Leave email addresses out.')).toBeVisible();
  await expect(button('Add')).toBeDisabled();
  await newOne.fill('I do the invoices on Fridays');
  await tab('About clients');
  await expect(page.getByText('Halvo CRM is not connected here.')).toBeVisible();
  await tab('About you');
  // Pressed without typing again. What is saved is the sentence left behind before the look at the
  // other tab.
  await button('Add').click();
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  await expect(newOne).toHaveValue('');
  // Emptied and focused, the field is ready for the next thing to remember.
  await expect(newOne).toBeFocused();
  await expect(row('Added by you')).toContainText('I do the invoices on Fridays');

  await button('Edit').click();
  const words = page.getByLabel('What Sibbo remembers');
  await expect(words).toBeFocused();
  await words.fill('I do the invoices on Mondays');
  await page.reload();
  // These words were not saved before the reload, and the memory is still open for editing with
  // them in it.
  await expect(words).toHaveValue('I do the invoices on Mondays');
  await expectAccessible(page);
  // Forgotten in another window meanwhile.
  const path = '/api/v1/sibbo/agent/memories';
  const { data } = (await (await ann.api.get(path)).json()) as { data: { id: string }[] };
  await ann.api.delete(`${path}/${data[0]?.id}`);
  // The list is empty on the server by now, but the row being edited keeps its place. If it went,
  // the new words would go with it.
  await expect(page.getByText('Nothing yet. Add something')).toBeHidden();
  await button('Save').click();
  // Saving a memory that is gone brings it back with the new words.
  await expect(row('Mondays')).toBeVisible();
  await button('Forget').click();
  await expect(row('Mondays')).toBeHidden();
  // One's own memory is forgotten without a question and can be had back, where a client's memory
  // in the next test is asked about first.
  await button('Undo').click();
  await expect(row('Mondays')).toBeVisible();
  // Nobody else has it.
  const ben = await team.join('Ben');
  await ben.page.goto('/app/sibbo-memory');
  await expect(ben.page.getByText('Nothing yet. Add something Sibbo should know about you')).toBeVisible();
});

test('what the whole team loses when Sibbo forgets it is asked about first', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const crm = makeCrm();
  // The CRM has to employ Ann under the same id that she has here, so it is asked for first.
  const { user } = (await (await ann.api.get('/api/v1/me')).json()) as { user: { id: string } };
  crm.employ(user.id, 'owner');
  const helen = crm.addClient('Helen Ashworth', 'helen@mail.example');
  crm.addMemory(helen, 'The pump is loud');
  const { page, tab, row, button } = await openMemory(ann);
  // Linked while the page is open already, and the page has to show the CRM without a reload.
  // Checking the answer here keeps a failed link from looking like a missing text.
  expect((await ann.api.put('/api/v1/crm-link', { data: crm.link() })).ok()).toBe(true);
  await expect(page.getByText('Halvo CRM', { exact: true })).toBeVisible();
  await tab('About clients');
  await expect(row('Helen Ashworth')).toContainText('Open issue');
  await button('Mark sorted').click();
  await expect(row('Helen Ashworth')).toContainText('Sorted');
  // No memory has this word. One search goes by Enter and the next by the button, and the empty
  // one brings back the row that the following steps need.
  await page.getByLabel('Find a memory').fill('boiler');
  await page.keyboard.press('Enter');
  await expect(page.getByText('No memory has those words.')).toBeVisible();
  await page.getByLabel('Find a memory').fill('');
  await button('Find').click();
  await button('Forget').click();
  const question = page.getByRole('dialog', { name: 'Forget this about Helen Ashworth?' });
  await expectAccessible(page);
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(row('The pump is loud')).toBeVisible();
  await button('Forget').click();
  // Looked for inside the question, since the row behind it has a “Forget” of its own.
  await question.getByRole('button', { name: 'Forget' }).click();
  await expect(page.getByText('Nothing yet. Sibbo remembers')).toBeVisible();

  // Forgotten by somebody else while it is put in other words: those are not lost.
  const id = crm.addMemory(helen, 'The bell is broken');
  await page.reload();
  await tab('About clients');
  await button('Edit').click();
  await page.getByLabel('What Sibbo remembers about Helen Ashworth').fill('The bell works again');
  // The page does not hear of this from the test, so “Save” meets a memory that no longer exists.
  // Unlike one's own memory above, it is not made again: the words are shown until they are
  // discarded.
  await ann.api.delete(`/api/v1/sibbo/agent/client-memories/${id}`);
  await button('Save').click();
  await expect(page.getByText('You were still writing this. It was not used:')).toBeVisible();
  await expect(page.getByText('The bell works again')).toBeVisible();
  await button('Discard').click();
  await expect(page.getByText('Nothing yet. Sibbo remembers')).toBeVisible();
});
