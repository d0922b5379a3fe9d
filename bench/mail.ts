/**
 * How long e-mails take: to clean one when it comes in, as long as 200,000 characters and twice and four times that,
 * which should take about twice and four times as long; and until one of 200,000 characters shows, which has to be
 * within 100 ms: what fills the screen, and the rest right after it. Every e-mail that is meant to keep the browser busy
 * shows whole within a second.
 */
import { chromium } from '@playwright/test';
import { build, preview } from 'vite';
import { cleanHtml } from '#server/domains/mail/reading/clean-html.ts';
import { endlessMails } from '#server/domains/mail/reading/hostile-mails.ts';
import { newsletter, quoting } from '#server/domains/tickets/demo/ticket.ts';
import { launchOptions } from '../tests/support/chromium.ts';

const LENGTHS = [200_000, 400_000, 800_000];
const ROUNDS = 10;

const news = (length: number) => {
  const item = [
    'Valve',
    'It closes by itself. See <a href="https://shop.example/valve">our shop</a>.',
  ] as const;
  return newsletter({
    from: 'Pipe & Co',
    colour: '#1b6b5a',
    title: 'New valves',
    intro: 'Quiet and made nearby.',
    items: Array.from({ length: length / 410 }, () => item),
    button: 'Read more',
  });
};
const letter = (length: number) => {
  const text = 'We had a look at it on Monday, and it still drips when the kitchen is busy.\n\n';
  return quoting(text.repeat(length / 85 / 2), {
    who: 'Priya',
    when: 'Monday',
    text: text.repeat(length / 85 / 2),
  });
};
const mails = {
  newsletter: news,
  letter,
  boxes: (length: number) => '<div>a</div>'.repeat(length / 12),
  styles: (length: number) => '<style>.a{color:red}</style>'.repeat(length / 28),
  links: (length: number) => '<a href="https://a.example/b">link</a> '.repeat(length / 39),
  unclosed: (length: number) => '<p style="color:red">a'.repeat(length / 22),
  calls: (length: number) => `<p style="width:${'calc('.repeat(length / 5)}">`,
};

function fastest(work: () => unknown): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  });
  return Math.min(...times);
}

console.log(`Cleaning ${LENGTHS.join(', ')} characters:`);
for (const [name, mail] of Object.entries(mails)) {
  const times = LENGTHS.map((length) => {
    const html = mail(length);
    return fastest(() => cleanHtml(html))
      .toFixed(0)
      .padStart(4);
  });
  console.log(`${times.join(', ')} ms  ${name}`);
}

const site = {
  root: 'tests/mail-page',
  logLevel: 'error',
  build: { outDir: '../../.cache/mail-bench' },
} as const;
await build(site);
const server = await preview({ ...site, preview: { port: 0 } });
const browser = await chromium.launch(launchOptions);
const page = await browser.newPage({ viewport: { width: 700, height: 900 } });
/** In a page that has shown no e-mail yet: until the reader sees it, and until all of it is there. */
async function timesToShow(html: string): Promise<{ seen: number; whole: number }> {
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  await page.waitForFunction(() => 'showMail' in window);
  return page.evaluate(async (html) => {
    const shown = () =>
      document.querySelector('[tabindex="-1"] > div')?.shadowRoot?.querySelector('.mail-fit') ?? null;
    // A message comes as soon as the frame has been drawn, before anything that the page does later.
    const drawn = (isThere: () => boolean) =>
      new Promise<void>((resolve) => {
        const { port1, port2 } = new MessageChannel();
        port1.addEventListener('message', () => resolve());
        port1.start();
        const look = () => {
          if (isThere()) port2.postMessage('');
          else requestAnimationFrame(look);
        };
        requestAnimationFrame(look);
      });
    const before = shown();
    const start = performance.now();
    window.showMail({ html });
    await drawn(() => shown() !== before);
    const seen = performance.now() - start;
    await drawn(() => !shown()?.querySelector('.halvo-stand-in'));
    return { seen, whole: performance.now() - start };
  }, html);
}
const inMs = (time: number) => `${time.toFixed(0).padStart(4)} ms`;

console.log('\nShowing 200,000 characters, the first time and at best; and until the rest is there, too:');
for (const name of ['newsletter', 'letter'] as const) {
  const html = cleanHtml(mails[name](200_000))?.html ?? '';
  const times: { seen: number; whole: number }[] = [];
  for (let round = 0; round < ROUNDS; round += 1) times.push(await timesToShow(html));
  const both = (['seen', 'whole'] as const).map((end) => {
    const all = times.map((time) => time[end]);
    return `${inMs(all[0] ?? 0)}, ${inMs(Math.min(...all))}`;
  });
  console.log(`${both.join(' | ')}  ${name}`);
}
console.log('\nShowing e-mails that are meant to keep the browser busy, each within a second:');
for (const mail of endlessMails) {
  const times: number[] = [];
  for (let round = 0; round < 3; round += 1) {
    times.push((await timesToShow(cleanHtml(mail)?.html ?? '')).whole);
  }
  console.log(`${inMs(Math.min(...times))}  ${mail.slice(0, 50)}`);
}
await browser.close();
await server.close();
process.exit();
