/** The main window on Windows, where the page draws the title bar beneath the window's buttons. */
import type { TitleBarColours } from '#shared/desktop-bridge.ts';
import { type Colleague, expect, test } from './support/test.ts';

/** Opens a page as that window does. Answers the colours that it asks for, the newest last. */
async function openOnWindows({ page }: Colleague, path: string): Promise<TitleBarColours[]> {
  // Handed back while it still fills: later calls from the page append to the same array, which is
  // why the tests poll its last entry.
  const asked: TitleBarColours[] = [];
  // Gives the page a function that runs here in the test. It has to be there before the page is
  // opened, as does the script below.
  await page.exposeFunction('askColours', (colours: TitleBarColours) => asked.push(colours));
  // Runs before the page's own scripts, so they find the desktop bridge on their first look.
  await page.addInitScript(() => {
    const ignore = () => {};
    const { askColours: setTitleBar } = window as unknown as Record<string, unknown>;
    const bridge = { platform: 'windows', ownTitleBar: true, setTitleBar, onOpen: ignore, setBadge: ignore };
    Object.assign(window, { varnoDesktop: bridge });
  });
  // Else a line about it lies beneath the buttons.
  await page.route('**/api/health', (route) => route.fulfill({ json: { emailDelivery: 'smtp' } }));
  await page.goto(path);
  return asked;
}

test('the window buttons match what the page shows beneath them', async ({ team }) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  const asked = await openOnWindows(ann, '/app/language');
  await expect(page.locator('#main')).toBeVisible();
  // The alpha of 0 lets the page show through, while the colour itself still says what lies there.
  const bare = { color: 'rgba(247, 241, 249, 0)', symbolColor: '#281f29' };
  await expect.poll(() => asked.at(-1)).toEqual(bare);

  // With a tenth of black the bare 247, 241 and 249 come down to 221, 216 and 223, which is
  // #ddd8df.
  await page.evaluate(() => {
    const dialog = document.createElement('dialog');
    document.body.append(dialog);
    dialog.showModal();
  });
  // A tenth of black over the page, which is all that the browser itself puts behind a dialog.
  await expect.poll(() => asked.at(-1)).toEqual({ color: '#ddd8df', symbolColor: '#000000' });
  await page.evaluate(() => document.querySelector('dialog')?.remove());
  // The same colours as before show that they are worked out anew when the dialog goes, too.
  await expect.poll(() => asked.at(-1)).toEqual(bare);

  // The bar covers the top 44 pixels. Its child is red and fills it, so a symbol colour taken from
  // the child instead of the bar would show up as red.
  await page.evaluate(() => {
    const bar = document.createElement('div');
    bar.className = 'call-bar';
    bar.style.cssText =
      'position: fixed; inset: 0 0 auto; z-index: 9; height: 44px; background: #064; color: #fff';
    bar.innerHTML = '<span style="display: block; height: 100%; color: red"></span>';
    document.body.append(bar);
  });
  await expect.poll(() => asked.at(-1)).toEqual({ color: '#006644', symbolColor: '#ffffff' });
});

test('nothing to press lies beneath the window buttons', async ({ team }) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  await openOnWindows(ann, '/app/language');
  const covered = () => {
    const found = new Set<string>();
    // Tries a grid over the right 138 by 40 pixels: 23 columns and 7 rows, 6 pixels apart. At a
    // width of 1280 the columns run from 1142 to 1274.
    for (let x = innerWidth - 138; x < innerWidth; x += 6) {
      for (let y = 0; y < 40; y += 6) {
        // The point may hit an icon or a text, so the link or button around it is what counts.
        const pressed = document.elementFromPoint(x, y)?.closest('a, button');
        if (pressed) found.add(pressed.textContent);
      }
    }
    return [...found];
  };
  // The right edge is tried in both directions of writing: with rtl the page mirrors its own
  // controls, and those from the left end up there.
  for (const [width, direction] of [
    [1280, 'ltr'],
    [1280, 'rtl'],
    [500, 'ltr'],
    [500, 'rtl'],
  ] as const) {
    await page.setViewportSize({ width, height: 700 });
    await page.evaluate((dir) => document.documentElement.setAttribute('dir', dir), direction);
    await expect(page.getByRole('heading', { name: 'Language', level: 1 })).toBeVisible();
    // The message names the case that failed, and the list holds the texts of what was in the way.
    expect(await page.evaluate(covered), `${width} ${direction}`).toEqual([]);
  }
});
