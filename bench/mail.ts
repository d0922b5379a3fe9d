/**
 * How long e-mails take: to clean one when it comes in, as long as 200,000 characters and twice and four times that,
 * which should take about twice and four times as long; and until one of 200,000 characters shows, which has to be
 * within 100 ms, and so does every e-mail that is meant to keep the browser busy, within a second.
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
/** In a page that has shown no e-mail yet. */
async function timeToShow(html: string): Promise<number> {
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  await page.waitForFunction(() => 'showMail' in window);
  return page.evaluate(async (html) => {
    const start = performance.now();
    window.showMail({ html });
    // The frame with the e-mail has been drawn once the next task after it runs.
    await new Promise((resolve) => {
      requestAnimationFrame(() => setTimeout(resolve));
    });
    return performance.now() - start;
  }, html);
}
const inMs = (time: number) => `${time.toFixed(0).padStart(4)} ms`;

console.log('\nShowing 200,000 characters, the first time and at best:');
for (const name of ['newsletter', 'letter'] as const) {
  const html = cleanHtml(mails[name](200_000))?.html ?? '';
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) times.push(await timeToShow(html));
  console.log(`${inMs(times[0] ?? 0)}, ${inMs(Math.min(...times))}  ${name}`);
}
console.log('\nShowing e-mails that are meant to keep the browser busy, each within a second:');
for (const mail of endlessMails) {
  const times: number[] = [];
  for (let round = 0; round < 3; round += 1) times.push(await timeToShow(cleanHtml(mail)?.html ?? ''));
  console.log(`${inMs(Math.min(...times))}  ${mail.slice(0, 50)}`);
}
await browser.close();
await server.close();
process.exit();
