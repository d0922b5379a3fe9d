/** The six films of the tour: one task each, played in the running app. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { type Filmed, film } from './recorder.ts';
import { type Stage, settled } from './stage.ts';

const FOLDER = 'app/www/help-films';

type Film = {
  series: string;
  id: string;
  title: string;
  /** Where it begins. */
  start: (stage: Stage) => string;
  play: (page: Page, on: Filmed, stage: Stage) => Promise<void>;
};

const link = (page: Page, name: string) =>
  page.getByLabel('Sidebar').getByRole('link', { name, exact: false }).first();

const films: readonly Film[] = [
  {
    series: 'First steps',
    id: 't01',
    title: 'A look around Halvo Varno',
    start: () => '/app/activity',
    play: async (page, on) => {
      await on.say('My work shows what waits for you.');
      await on.wait(1500);
      await on.say('The Inbox holds your customers’ email.');
      await on.press(link(page, 'Inbox'));
      await on.wait(1500);
      await on.say('In Team chat you talk with your colleagues.');
      await on.press(link(page, 'boiler-team'));
      await on.wait(1500);
      await on.say('Below your conversations are the settings.');
      await on.press(link(page, 'Mailboxes'));
      await on.wait(1800);
    },
  },
  {
    series: 'First steps',
    id: 't49',
    title: 'Ask for help',
    start: () => '/app/help',
    play: async (page, on) => {
      await on.say('Fenwa knows how everything in Halvo Varno works.');
      await on.press(page.getByRole('button', { name: 'Continue as Nora' }));
      await on.say('Ask in your own words.');
      await on.press(page.getByRole('textbox', { name: 'Ask Fenwa' }));
      await on.write('How do I answer a customer?');
      await page.keyboard.press('Enter');
      await page.getByText("That didn't work").waitFor();
      await on.say('The answer comes with the steps, and with articles.');
      await on.wait(2500);
      await on.say('When it does not help, say so: you get another one, or a person.');
      await on.point(page.getByText("That didn't work"));
      await on.wait(2000);
    },
  },
  {
    series: 'Your team',
    id: 't07',
    title: 'Talk in a channel, and answer in a thread',
    start: ({ conversation }) => conversation('boiler-team'),
    play: async (page, on) => {
      await on.say('A channel is for one topic. Everybody in it reads along.');
      await on.press(page.getByRole('textbox', { name: /^Message/ }).first());
      await on.write('Who has the key for the depot?');
      await page.keyboard.press('Enter');
      const message = page.getByRole('listitem').filter({ hasText: 'Who has the key for the depot?' }).last();
      await message.waitFor();
      await on.say('An answer in a thread stays with its message.');
      await on.point(message);
      await on.press(message.getByRole('button', { name: 'Reply in thread' }).first());
      await on.write('It hangs behind the door.');
      await page.keyboard.press('Enter');
      await on.wait(2200);
    },
  },
  {
    series: 'Your team',
    id: 't33',
    title: 'Call your team',
    start: ({ conversation }) => conversation('boiler-team'),
    play: async (page, on) => {
      await on.say('Call whoever is in the conversation.');
      await on.press(page.getByRole('button', { name: 'Start a call' }));
      await on.wait(1800);
      await on.say('Your camera, your screen and a file are one press away.');
      await on.point(page.getByRole('button', { name: 'Share screen' }));
      await on.wait(1500);
      await on.say('Made small, the call goes on while you work.');
      await on.press(page.getByRole('button', { name: 'Minimize' }));
      await on.wait(2200);
    },
  },
  {
    series: 'Your customers',
    id: 't18',
    title: 'Answer a customer',
    start: () => '/app/inbox',
    play: async (page, on) => {
      await on.say('Every email is a ticket. Open it.');
      await on.press(page.getByRole('link', { name: /Quote for the bathroom refit/ }).first());
      await on.wait(900);
      await on.say('Press the reply button, and write your answer.');
      await on.press(page.locator('[data-help="reply-button"]').getByRole('button').first());
      await on.write('Hello David, the quote is with you tomorrow.');
      await on.say('It waits a few seconds before it goes. Until then you can undo it.');
      await on.press(page.getByRole('button', { name: 'Send email' }));
      await on.wait(2600);
    },
  },
  {
    series: 'Your customers',
    id: 't32',
    title: 'Answer visitors on your website',
    start: ({ ticket }) => ticket('Do you cover Eastbridge?'),
    play: async (page, on) => {
      await on.say('What visitors write on your website is a ticket, too.');
      await on.wait(1500);
      await on.say('Your answer is in their chat at once.');
      await on.press(page.getByRole('textbox', { name: 'Your reply' }));
      await on.write('A yearly service is 180 pounds, the drive included.');
      await page.keyboard.press('Enter');
      await on.wait(2600);
    },
  },
];

/** All six, or some: the list that stands beside them always names them all. */
export async function makeFilms(stage: Stage, wanted: readonly string[], known: ReadonlyMap<string, number>) {
  const seconds = new Map(known);
  for (const { id, start, play } of films) {
    if (wanted.length > 0 && !wanted.includes(id)) continue;
    const page = await stage.pageOf('Nora Finch', { viewport: { width: 1280, height: 800 } });
    await page.goto(start(stage));
    await settled(page);
    seconds.set(id, await film(page, join(FOLDER, id), (on) => play(page, on, stage)));
    console.log(`${id}.mp4, ${seconds.get(id)} s`);
    await page.context().close();
  }
  const list = films.map(({ series, id, title }) => ({ series, id, title, seconds: seconds.get(id) ?? 0 }));
  writeFileSync(join(FOLDER, 'manifest.json'), `${JSON.stringify(list, null, 2)}\n`);
}
