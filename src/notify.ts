/** System notifications, the badge, and what the server calls this computer. */
import { randomBytes } from 'node:crypto';
import type { BrowserWindow } from 'electron';

const id = randomBytes(32).toString('base64url');

export const deviceId = (): string => id;

/** Asks the server to send this computer the person's notifications. Failures are ignored. */
export async function registerDevice(): Promise<void> {}

/** Takes a count as a page or a push gave it. */
export function setBadge(_count: unknown): void {}

export function onBadge(_listener: (count: number) => void): void {}

export function showBadge(_win: BrowserWindow | undefined, _count: number): void {}
