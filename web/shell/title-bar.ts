/**
 * On Windows the desktop app's main window has no title bar of its own: the page reaches to its top edge, and the
 * system lays the window's three buttons over it. They take their colours from what the page shows beneath them.
 */
import type { TitleBarColours } from '#shared/desktop-bridge.ts';
import { inEnglish } from '#shared/words.ts';
import { varnoDesktop } from '#web/foundation/host.ts';
import './title-bar.css';

/** A point beneath the buttons, from the window's top right corner. */
const SAMPLE = { fromRight: 70, fromTop: 12 };

const TRANSPARENT = ['transparent', 'rgba(0, 0, 0, 0)'];

let brush: CanvasRenderingContext2D | null | undefined;
let lastSent = '';
let isScheduled = false;

/** Follows the page for its whole life. Does nothing where the system draws the title bar. */
export function startTitleBarTracking(): void {
  if (!varnoDesktop?.ownTitleBar) return;
  const root = document.documentElement;
  root.classList.add('win-frame');
  const changes = new MutationObserver(measureSoon);
  changes.observe(root, { attributeFilter: ['data-theme', 'data-look', 'data-blur', 'class', 'style'] });
  changes.observe(document.body, { childList: true, subtree: true, attributeFilter: ['class'] });
  addEventListener('resize', measureSoon);
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', measureSoon);
  measureSoon();
}

/** Any number of changes is measured once, when they have been laid out. */
function measureSoon(): void {
  if (isScheduled) return;
  isScheduled = true;
  requestAnimationFrame(() => {
    isScheduled = false;
    const colours = measureTitleBar();
    const text = colours.color + colours.symbolColor;
    if (text === lastSent) return;
    lastSent = text;
    varnoDesktop?.setTitleBar(colours);
  });
}

export function measureTitleBar(): TitleBarColours {
  const root = document.documentElement;
  const x = Math.max(0, innerWidth - SAMPLE.fromRight);
  const y = SAMPLE.fromTop;
  const hit = document.elementFromPoint(x, y);
  const layers: string[] = [];
  for (let element = hit; element && element !== root; element = element.parentElement) {
    // What dims the page around a dialog is found as the dialog itself.
    const part = element === hit && isAroundDialog(element, x, y) ? '::backdrop' : null;
    layers.unshift(getComputedStyle(element, part).backgroundColor);
  }
  const color = compositeColour(layers, getComputedStyle(root).getPropertyValue('--canvas') || '#ffffff');
  const speaker = hit?.closest('.topbar, .call-bar') ?? hit ?? root;
  const symbolColor = compositeColour([getComputedStyle(speaker).color], color);
  const isClear = layers.every((layer) => TRANSPARENT.includes(layer));
  return { color: isClear ? clear(color) : color, symbolColor };
}

function isAroundDialog(element: Element, x: number, y: number): boolean {
  if (!element.matches('dialog:modal')) return false;
  const { left, right, top, bottom } = element.getBoundingClientRect();
  return x < left || x > right || y < top || y > bottom;
}

/** Lays colours of any notation over each other, the last one on top. */
export function compositeColour(colours: readonly string[], base: string): string {
  brush ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  if (!brush) return '#ffffff';
  for (const colour of ['#ffffff', base, ...colours]) {
    brush.fillStyle = colour;
    brush.fillRect(0, 0, 1, 1);
  }
  const [red = 255, green = 255, blue = 255] = brush.getImageData(0, 0, 1, 1).data;
  return `#${[red, green, blue].map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** The same colour with nothing to be seen of it, as the main process expects it. */
function clear(colour: string): string {
  const channels = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));
  return `rgba(${channels.join(inEnglish(', '))}, 0)`;
}
