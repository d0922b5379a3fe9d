import type { BrowserContext, Page } from '@playwright/test';
import type { TestPerson } from '#server/core/testing.ts';
import { type Desktop, expect } from './desktop.ts';

// One of the tests has a German system.
export const signInButton = (page: Page) => page.getByRole('button', { name: /^(Sign in|Anmelden)$/ });
export const waitingText = (page: Page) =>
  page.getByText(/Finish signing in in your browser\.|Schließen Sie die Anmeldung in Ihrem Browser ab\./);

/** Presses "Sign in" in the app. Answers the address that the system's browser is to open. */
export async function startSigningIn({ system }: Desktop, page: Page): Promise<string> {
  const { openedLinks } = await system.look();
  await signInButton(page).click();
  await expect(waitingText(page)).toBeVisible();
  await expect.poll(async () => (await system.look()).openedLinks.length).toBe(openedLinks.length + 1);
  return (await system.look()).openedLinks.at(-1) ?? '';
}

/** What the person does in their browser. Answers the link with which it then opens the app. */
export async function signInInBrowser(browser: BrowserContext, address: string, { name }: TestPerson) {
  const tab = await browser.newPage();
  await tab.goto(address);
  await tab.getByRole('button', { name }).click();
  await expect(tab.getByRole('heading', { name: 'Opening Halvo Varno…' })).toBeVisible();
  return (await tab.getByRole('link', { name: 'Open Halvo Varno' }).getAttribute('href')) ?? '';
}
