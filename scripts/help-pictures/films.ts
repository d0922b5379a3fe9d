/** The six films of the tour: one task each, played in the running app. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { folderOf } from './pictures.ts';
import { type Filmed, film, type Words } from './recorder.ts';
import { type Stage, settled } from './stage.ts';

const FOLDER = 'app/www/help-films';
const LIST = join(FOLDER, 'manifest.json');

/**
 * `start` gives a path and `play` the steps from there. makeFilms opens the path and lets the page
 * settle before it records, so a script may press something in its very first step.
 */
type Film = {
  /** Where it begins. */
  start: (stage: Stage) => string;
  /**
   * Captions and typed texts bring their three languages along, while the names of controls go
   * through `stage.say`, so that locators find them in the language of the stage. Later steps
   * build on earlier ones and have to be awaited in order.
   */
  play: (page: Page, on: Filmed, stage: Stage) => Promise<void>;
};

/**
 * `exact: false` also accepts a link whose name holds more than the given text, and `first()`
 * settles on one if several match, because Playwright refuses to act on a locator that finds more
 * than one element.
 */
const link = (page: Page, { say }: Stage, name: string) =>
  page
    .getByLabel(say('Sidebar'))
    .getByRole('link', { name: say(name), exact: false })
    .first();

/** By their ids in the list, which has their titles. */
const films: Readonly<Record<string, Film>> = {
  t01: {
    start: () => '/app/activity',
    play: async (page, on, stage) => {
      await on.say({
        en: 'My work shows what waits for you.',
        de: '„Meine Arbeit“ zeigt, was auf Sie wartet.',
        ar: 'يعرض «عملي» ما ينتظركم.',
      });
      await on.wait(1500);
      await on.say({
        en: 'The Inbox holds your customers’ email.',
        de: 'Im Posteingang sind die E-Mails Ihrer Kunden.',
        ar: 'في البريد الوارد رسائل عملائكم.',
      });
      await on.press(link(page, stage, 'Inbox'));
      await on.wait(1500);
      await on.say({
        en: 'In Team chat you talk with your colleagues.',
        de: 'Im Team-Chat sprechen Sie mit Ihrem Team.',
        ar: 'في دردشة الفريق تتحدثون مع زملائكم.',
      });
      await on.press(link(page, stage, 'boiler-team'));
      await on.wait(1500);
      await on.say({
        en: 'Below your conversations are the settings.',
        de: 'Unter Ihren Unterhaltungen sind die Einstellungen.',
        ar: 'وأسفل محادثاتكم الإعدادات.',
      });
      await on.press(link(page, stage, 'Mailboxes'));
      await on.wait(1800);
    },
  },
  t49: {
    start: () => '/app/help',
    play: async (page, on, { say }) => {
      await on.say({
        en: 'Fenwa knows how everything in Halvo Varno works.',
        de: 'Fenwa weiß, wie alles in Halvo Varno geht.',
        ar: 'تعرف Fenwa كيف يعمل كل شيء في Halvo Varno.',
      });
      // The button carries the first name of the person as whom makeFilms opens the page, so the
      // two have to change together.
      await on.press(page.getByRole('button', { name: say('Continue as {name}', { name: 'Nora' }) }));
      await on.say({
        en: 'Ask in your own words.',
        de: 'Fragen Sie in eigenen Worten.',
        ar: 'اسألوا بكلماتكم.',
      });
      await on.press(page.getByRole('textbox', { name: say('Ask {name}', { name: 'Fenwa' }) }));
      await on.write({
        en: 'How do I answer a customer?',
        de: 'Wie antworte ich einem Kunden?',
        ar: 'كيف أرد على عميل؟',
      });
      await page.keyboard.press('Enter');
      // Not an error of the script: this text is what the last caption points at, for people whom
      // the answer did not help. Waiting for it keeps the caption about the answer from coming too
      // early; if it never shows, the wait runs into its timeout and the film fails.
      const failed = page.getByText(say("That didn't work"));
      await failed.waitFor();
      await on.say({
        en: 'The answer comes with the steps, and with articles.',
        de: 'Die Antwort kommt mit den Schritten und mit Artikeln.',
        ar: 'تأتي الإجابة مع الخطوات ومع مقالات.',
      });
      await on.wait(2500);
      await on.say({
        en: 'When it does not help, say so: you get another one, or a person.',
        de: 'Hilft sie nicht, sagen Sie es: Sie bekommen eine andere, oder einen Menschen.',
        ar: 'إن لم تفدكم فقولوا ذلك: تحصلون على إجابة أخرى أو على شخص.',
      });
      await on.point(failed);
      await on.wait(2000);
    },
  },
  t07: {
    start: ({ conversation }) => conversation('boiler-team'),
    play: async (page, on, { say }) => {
      await on.say({
        en: 'A channel is for one topic. Everybody in it reads along.',
        de: 'Ein Kanal ist für ein Thema da. Alle darin lesen mit.',
        ar: 'القناة لموضوع واحد. ويقرأ كل من فيها.',
      });
      await on.press(
        page.getByRole('textbox', { name: say('Message {name}', { name: '#boiler-team' }) }).first(),
      );
      // What `write` returns finds the sent message below, so the script need not know in which
      // language it was typed.
      const question = await on.write({
        en: 'Who has the key for the depot?',
        de: 'Wer hat den Schlüssel für das Lager?',
        ar: 'من لديه مفتاح المستودع؟',
      });
      await page.keyboard.press('Enter');
      // The channel may hold the same question from before, so `last()` takes the lowest match.
      // The wait is needed because the item joins the list only after the message was sent.
      const message = page.getByRole('listitem').filter({ hasText: question }).last();
      await message.waitFor();
      await on.say({
        en: 'An answer in a thread stays with its message.',
        de: 'Eine Antwort im Thread bleibt bei ihrer Nachricht.',
        ar: 'يبقى الرد في سلسلة الرسائل مع رسالته.',
      });
      await on.point(message);
      // Looked up inside the message, or the first such button of the page could belong to another
      // one.
      await on.press(message.getByRole('button', { name: say('Reply in thread') }).first());
      await on.write({
        en: 'It hangs behind the door.',
        de: 'Er hängt hinter der Tür.',
        ar: 'معلّق خلف الباب.',
      });
      await page.keyboard.press('Enter');
      await on.wait(2200);
    },
  },
  t33: {
    start: ({ conversation }) => conversation('boiler-team'),
    play: async (page, on, { say }) => {
      await on.say({
        en: 'Call whoever is in the conversation.',
        de: 'Rufen Sie an, wer in der Unterhaltung ist.',
        ar: 'اتصلوا بمن في المحادثة.',
      });
      await on.press(page.getByRole('button', { name: say('Start a call') }));
      await on.wait(1800);
      await on.say({
        en: 'Your camera, your screen and a file are one press away.',
        de: 'Kamera, Bildschirm und Dateien sind einen Klick entfernt.',
        ar: 'الكاميرا والشاشة والملفات على بُعد ضغطة.',
      });
      // Pointed at and not pressed, so the film shows where sharing begins without starting it.
      await on.point(page.getByRole('button', { name: say('Share screen') }));
      await on.wait(1500);
      await on.say({
        en: 'Made small, the call goes on while you work.',
        de: 'Minimiert geht der Anruf weiter, während Sie arbeiten.',
        ar: 'بعد تصغيرها تستمر المكالمة وأنتم تعملون.',
      });
      await on.press(page.getByRole('button', { name: say('Minimize') }));
      await on.wait(2200);
    },
  },
  t18: {
    start: () => '/app/inbox',
    play: async (page, on, { say }) => {
      await on.say({
        en: 'Every email is a ticket. Open it.',
        de: 'Jede E-Mail ist ein Ticket. Öffnen Sie es.',
        ar: 'كل رسالة هي تذكرة. افتحوها.',
      });
      // The subject is the ticket's own text and not a word of the app, so it is matched as it
      // stands, without `say`.
      await on.press(page.getByRole('link', { name: /Quote for the bathroom refit/ }).first());
      await on.wait(900);
      await on.say({
        en: 'Press the reply button, and write your answer.',
        de: 'Klicken Sie auf die Antwort-Schaltfläche und schreiben Sie.',
        ar: 'اضغطوا على زر الرد واكتبوا ردكم.',
      });
      // Found by its `data-help` mark, which needs no translation; the button to press lies inside
      // the marked element.
      await on.press(page.locator('[data-help="reply-button"]').getByRole('button').first());
      await on.write({
        en: 'Hello David, the quote is with you tomorrow.',
        de: 'Guten Tag, das Angebot haben Sie morgen.',
        ar: 'مرحبًا، سيصلكم عرض السعر غدًا.',
      });
      await on.say({
        en: 'It waits a few seconds before it goes. Until then you can undo it.',
        de: 'Sie wartet ein paar Sekunden, bevor sie hinausgeht. Bis dahin geht „Rückgängig“.',
        ar: 'تنتظر بضع ثوانٍ قبل أن تخرج. وحتى ذلك الحين يمكنكم التراجع.',
      });
      await on.press(page.getByRole('button', { name: say('Send email') }));
      await on.wait(2600);
    },
  },
  t32: {
    start: ({ ticket }) => ticket('Do you cover Eastbridge?'),
    play: async (page, on, { say }) => {
      await on.say({
        en: 'What visitors write on your website is a ticket, too.',
        de: 'Auch was Besucher auf Ihrer Website schreiben, ist ein Ticket.',
        ar: 'ما يكتبه الزوار على موقعكم تذكرة أيضًا.',
      });
      await on.wait(1500);
      await on.say({
        en: 'Your answer is in their chat at once.',
        de: 'Ihre Antwort steht sofort in deren Chat.',
        ar: 'ويظهر ردكم في دردشتهم فورًا.',
      });
      await on.press(page.getByRole('textbox', { name: say('Your reply') }));
      await on.write({
        en: 'A yearly service is 180 pounds, the drive included.',
        de: 'Eine jährliche Wartung kostet 180 Pfund, mit Anfahrt.',
        ar: 'الصيانة السنوية بـ 180 جنيهًا، شاملة الانتقال.',
      });
      await page.keyboard.press('Enter');
      await on.wait(2600);
    },
  },
};

/**
 * An entry of the manifest. The code here uses `id` and `seconds`; the rest is kept because the
 * whole list is written back.
 */
type Listed = { series: Words; id: string; title: Words; seconds: number };

/** All six, or some. Their list keeps how long the English ones take. */
export async function makeFilms(stage: Stage, wanted: readonly string[]): Promise<void> {
  const { language } = stage;
  const folder = folderOf(FOLDER, language);
  mkdirSync(folder, { recursive: true });
  const list = JSON.parse(readFileSync(LIST, 'utf8')) as Listed[];
  for (const entry of list) {
    const { id } = entry;
    const made = films[id];
    // An entry is passed over when no film here has its id, or when others were asked for. With
    // `['t18']` that one alone is made, with `[]` each entry that has a film. A wished id that the
    // list lacks gives nothing, and no error.
    if (!made || (wanted.length > 0 && !wanted.includes(id))) continue;
    const page = await stage.pageOf('Nora Finch', { viewport: { width: 1280, height: 800 } });
    await page.goto(made.start(stage));
    await settled(page);
    // `film` calls the script back with the `on` that it plays its steps through, and resolves to
    // the length in seconds. The path goes without an ending.
    const seconds = await film(page, join(folder, id), language, (on) => made.play(page, on, stage));
    // The languages share one list, so a German run leaves the English length in place.
    if (language === 'en') entry.seconds = seconds;
    console.log(`${language} ${id}.mp4, ${seconds} s`);
    await page.context().close();
  }
  // Written once, after the loop: if a film throws, the lengths measured before it in this run are
  // not saved.
  writeFileSync(LIST, `${JSON.stringify(list, null, 2)}\n`);
}
