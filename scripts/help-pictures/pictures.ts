/**
 * The pictures of help articles: for each entry of `app/www/help-shots/manifest.json` the screen on which its step happens, with a
 * ring around what one presses there.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BrowserContextOptions, Locator, Page } from '@playwright/test';
import sharp from 'sharp';
import type { HelpLanguage } from '#server/domains/help/languages.ts';
import { type Stage, settled } from './stage.ts';

const FOLDER = 'app/www/help-shots';
/** Where those of a language lie. */
export const folderOf = (folder: string, language: HelpLanguage): string =>
  language === 'en' ? folder : join(folder, language);

// The server, whose functions come along, reads the pictures of people in fewer ways.
sharp.unblock({ operation: ['VipsForeignLoadPng'] });

/** Prepares the page and answers what the ring goes around. */
type Scene = (page: Page, stage: Stage) => Promise<Locator>;

/** The one on the page itself, where the sidebar has another. */
const anchor = (page: Page, name: string) => page.locator(`[data-help="${name}"]:visible`).last();

/**
 * Makes a scene that opens a path and hands back a marked element there. The locator has not been
 * looked up yet: takePictures waits until it is visible.
 */
const onPage =
  (path: string, name: string): Scene =>
  async (page) => {
    await page.goto(path);
    return anchor(page, name);
  };

const onTicket =
  (name: string): Scene =>
  async (page, { ticket }) => {
    await page.goto(ticket('No hot water since this morning'));
    return anchor(page, name);
  };

/**
 * Leaves the dialog for a new mailbox open, and the calling scene goes on inside it.
 */
async function beginMailbox(page: Page, { say }: Stage): Promise<void> {
  await page.goto('/app/mailboxes');
  await page
    .getByRole('button', { name: say('Add a mailbox') })
    .first()
    .click();
}

const replyButton = (page: Page) => anchor(page, 'reply-button').getByRole('button').first();

/**
 * The keys are the ids of the manifest. takePictures throws for an id that has no scene here, so a
 * new entry there needs one.
 */
const scenes: Record<string, Scene> = {
  'add-people': onPage('/app/team', 'invite-people'),
  'assign-ticket': onTicket('assign-ticket'),
  'connect-gmail': async (page, stage) => {
    await beginMailbox(page, stage);
    return anchor(page, 'connect-google');
  },
  'connect-outlook': async (page, stage) => {
    await beginMailbox(page, stage);
    return anchor(page, 'connect-microsoft');
  },
  'create-channel': onPage('/app/chat', 'create-channel'),
  'delete-ticket': onTicket('ticket-trash'),
  'direct-message': onPage('/app/chat', 'new-direct-message'),
  'forward-email-in': async (page, stage) => {
    // The ring goes around the address that is shown once the mailbox was added, so this scene
    // fills in the whole form and sends it.
    const { say } = stage;
    await beginMailbox(page, stage);
    await page.getByLabel(say('Everyone on the team')).check();
    await page.getByLabel(say('What email address do customers write to?')).fill('info@marlowfinch.example');
    await page.getByLabel(say('Name your team sees')).fill('Front desk');
    await page
      .getByRole('dialog')
      .getByRole('button', { name: say('Next') })
      .click();
    await page.getByLabel(say('Forwarding')).check();
    await page.getByLabel(say('Send replies from this address (SMTP)')).uncheck();
    // Other languages call the button behind the dialog the same.
    await page
      .getByRole('dialog')
      .getByRole('button', { name: say('Add mailbox') })
      .click();
    return anchor(page, 'forwarding-address');
  },
  'get-help-code': onPage('/app/support-access', 'help-code'),
  'live-chat-settings': onPage('/app/live-chat', 'live-chat-switch'),
  'new-internal-ticket': async (page, { say }) => {
    await page.goto('/app/inbox');
    return page.getByRole('button', { name: say('New ticket') }).first();
  },
  'vavado-hours': async (page, { say }) => {
    await page.goto('/app/sorting');
    return page.getByRole('region', { name: say('Vavado hours') });
  },
  'reply-to-ticket': async (page, { ticket }) => {
    await page.goto(ticket('No hot water since this morning'));
    return replyButton(page);
  },
  'report-a-problem': async (page, { say }) => {
    // Goes by the widths in `screens`: the phone's 390 leads to a page of its own, the desktop's
    // 1280 to the account menu. An unknown size counts as 0 and takes the phone's way.
    if ((page.viewportSize()?.width ?? 0) < 700) await page.goto('/app/you');
    else {
      await page.goto('/app');
      await page.getByRole('button', { name: say('Your account') }).click();
    }
    return anchor(page, 'report-problem');
  },
  'saved-replies': async (page, { ticket }) => {
    await page.goto(ticket('No hot water since this morning'));
    const data = { name: 'We are on our way', text: 'We will be with you today.' };
    const headers = { 'x-ketto-request': '1' };
    // `page.request` shares the cookies of the page, so the reply is saved as the person signed in
    // there. It is posted before the reply button is pressed, so that there is one to show.
    await page.request.post('/api/v1/saved-replies', { data, headers });
    await replyButton(page).click();
    return anchor(page, 'saved-replies');
  },
  signature: onPage('/app/mailboxes', 'signature-editor'),
  'snooze-ticket': onTicket('snooze-ticket'),
  'start-call': async (page, { conversation, say }) => {
    await page.goto(conversation('boiler-team'));
    return page.getByRole('button', { name: say('Start a call') });
  },
  'who-sees-mailbox': onPage('/app/mailboxes', 'mailbox-access'),
};

/**
 * The keys end up in the file names. The scale of 1.5 makes the phone's picture 585 by 1050
 * pixels.
 */
const screens: Record<'desktop' | 'phone', BrowserContextOptions> = {
  desktop: { viewport: { width: 1280, height: 800 } },
  phone: { viewport: { width: 390, height: 700 }, deviceScaleFactor: 1.5, hasTouch: true, isMobile: true },
};

export async function takePictures(stage: Stage, wanted: readonly string[]): Promise<void> {
  const manifest = JSON.parse(readFileSync(join(FOLDER, 'manifest.json'), 'utf8')) as { id: string }[];
  // Keeps the order of the manifest; with nothing wished, all of its ids remain.
  const ids = manifest.map(({ id }) => id).filter((id) => wanted.length === 0 || wanted.includes(id));
  const folder = folderOf(FOLDER, stage.language);
  mkdirSync(folder, { recursive: true });
  for (const [kind, screen] of Object.entries(screens)) {
    for (const id of ids) {
      // A fresh page for each picture, so a dialog or menu left open does not reach the next.
      // Pages that heed reduced motion keep still for it.
      const page = await stage.pageOf('Nora Finch', { ...screen, reducedMotion: 'reduce' });
      const scene = scenes[id];
      if (!scene) throw new Error(`Nothing tells how to take the picture ${id}.`);
      const target = await scene(page, stage);
      await target.waitFor();
      await settled(page);
      // The order counts. The screenshot holds just the visible part of the page, so the target is
      // scrolled into it first; the ring has fixed coordinates, so a scroll after drawing it would
      // leave it behind.
      await target.evaluate((element) => element.scrollIntoView({ block: 'center' }));
      await ringAround(target);
      const picture = await page.screenshot();
      // A palette of colours takes a quarter of the bytes, and nobody sees it on a screen of plain surfaces.
      writeFileSync(
        join(folder, `${id}-${kind}.png`),
        await sharp(picture).png({ palette: true, colours: 128, effort: 10 }).toBuffer(),
      );
      console.log(`${stage.language} ${id}-${kind}.png`);
      await page.context().close();
    }
  }
}

const ROOM = 6;

/**
 * The inner function runs in the browser and cannot see ROOM, so the number goes along as an
 * argument. An element at 100, 50 of 200 by 40 pixels gets a ring at 94, 44 of 212 by 52. The
 * border counts into that size, so 3 of the 6 pixels stay free on each side.
 */
async function ringAround(target: Locator): Promise<void> {
  await target.evaluate((element, room) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const ring = document.createElement('div');
    // Over dialogs, too.
    ring.popover = 'manual';
    // `inset` comes before `left` and `top`: as their shorthand it would reset them if it were set
    // later. Margin, padding and background replace what browsers give a popover.
    Object.assign(ring.style, {
      position: 'fixed',
      inset: 'auto',
      left: `${left - room}px`,
      top: `${top - room}px`,
      width: `${width + 2 * room}px`,
      height: `${height + 2 * room}px`,
      boxSizing: 'border-box',
      margin: '0',
      padding: '0',
      border: '3px solid #e0533d',
      borderRadius: '12px',
      background: 'none',
      boxShadow: '0 0 0 3px #ffffffb0',
    });
    document.body.append(ring);
    // A popover can be shown only while it is in the document, hence the append before.
    ring.showPopover();
  }, ROOM);
}
