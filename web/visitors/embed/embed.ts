/**
 * What a website loads to show the bubble of its chat, or of help. It has to get by on any page and in browsers older than
 * the app's: no modules, no libraries, no names of its own in the page, and no markup written as text, which some websites
 * forbid.
 */
import { hasChat, noteChat } from './begun-chats.ts';
import { cleanDesign, type Look } from './clean-design.ts';
import { cssFor } from './css.ts';
import { ICONS } from './icons.ts';

type ChatMessage = { halvovarno?: string; action?: string } | null;

const script = document.currentScript as HTMLScriptElement | null;
if (script && script.src) start(script);

function start(line: HTMLScriptElement): void {
  const isHelp = line.getAttribute('data-help') === '1';
  const widget = line.getAttribute('data-widget') || '';
  if (!isHelp && !/^[a-z0-9]{20}$/.test(widget)) return;
  const id = isHelp ? 'halvovarno-help' : 'halvovarno-lc';
  let base: string;
  try {
    base = new URL(line.src).origin;
  } catch {
    return;
  }
  if (document.getElementById(id)) return;

  const host = document.createElement('div');
  host.id = id;
  const root = host.attachShadow ? host.attachShadow({ mode: 'open' }) : host;
  const button = document.createElement('button');
  button.type = 'button';
  button.setAttribute('aria-expanded', 'false');
  let label = isHelp ? 'Help' : 'Chat with us';
  let frame: HTMLIFrameElement | undefined;
  const page = encodeURIComponent(location.href.slice(0, 500));
  const address = `${base}${isHelp ? '/help' : `/lc/${widget}`}?p=${page}`;

  function open(): void {
    if (!frame) {
      frame = document.createElement('iframe');
      frame.title = label;
      frame.setAttribute('allow', '');
      frame.src = address;
      root.appendChild(frame);
    }
    host.classList.add('is-open');
    button.setAttribute('aria-expanded', 'true');
    button.setAttribute('aria-label', isHelp ? 'Close help' : 'Close chat');
    button.classList.remove('has-unread');
  }

  function close(): void {
    host.classList.remove('is-open');
    button.setAttribute('aria-expanded', 'false');
    button.setAttribute('aria-label', label);
    button.focus();
  }

  const isOpen = () => host.classList.contains('is-open');
  button.addEventListener('click', () => (isOpen() ? close() : open()));
  addEventListener('message', ({ source, origin, data }: MessageEvent<ChatMessage>) => {
    // The page may have both bubbles, and their chats come from the same place.
    if (!frame || source !== frame.contentWindow || origin !== base) return;
    if (!data || data.halvovarno !== 'lc') return;
    if (data.action === 'close') close();
    if (data.action === 'unread' && !isOpen()) button.classList.add('has-unread');
    if (data.action === 'read') button.classList.remove('has-unread');
    if (data.action === 'begun' || data.action === 'ended') noteChat(widget, data.action === 'begun');
  });

  function draw(look: Look, logo?: string): void {
    // The line may stand on the page twice.
    if (document.getElementById(id)) return;
    addStyle(root, cssFor(look, root === host ? id : null));
    const words = look.shape === 'pill' ? look.words : '';
    label = words || label;
    button.setAttribute('aria-label', label);
    button.appendChild(look.icon === 'logo' && logo ? pictureOf(logo) : drawingOf(look.icon));
    if (words) button.appendChild(document.createElement('span')).textContent = words;
    // The dot.
    button.appendChild(document.createElement('i'));
    root.appendChild(button);
    (document.body || document.documentElement).appendChild(host);
  }

  if (isHelp) {
    const look = cleanDesign();
    look.icon = 'question';
    draw(look);
    return;
  }
  void show();

  async function show(): Promise<void> {
    let answer: { enabled?: unknown; design?: unknown; logoPath?: unknown } | null;
    try {
      const query = hasChat(widget) ? '?begun=1' : '';
      const response = await fetch(`${base}/api/lc/w/${widget}/design${query}`, { credentials: 'omit' });
      // The chat is off, or not for this visitor.
      if (response.status === 404) return;
      if (!response.ok) throw new Error();
      answer = await response.json();
    } catch {
      // Visitors can still open the chat.
      draw(cleanDesign());
      return;
    }
    if (!answer || typeof answer !== 'object' || answer.enabled === false) return;
    const { design, logoPath } = answer;
    const isOurs = typeof logoPath === 'string' && logoPath.indexOf('/api/lc/w/') === 0;
    draw(cleanDesign(design), isOurs ? base + logoPath : undefined);
  }
}

function addStyle(root: ShadowRoot | HTMLElement, css: string): void {
  try {
    // A website may forbid styles that are written into it, but not these.
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(css);
    if (!('adoptedStyleSheets' in root)) throw 0;
    root.adoptedStyleSheets = [sheet];
  } catch {
    root.appendChild(document.createElement('style')).textContent = css;
  }
}

function pictureOf(address: string): HTMLImageElement {
  const picture = document.createElement('img');
  picture.alt = '';
  picture.src = address;
  return picture;
}

function drawingOf(icon: Look['icon']): SVGElement {
  const namespace = 'http://www.w3.org/2000/svg';
  const drawing = document.createElementNS(namespace, 'svg');
  drawing.setAttribute('viewBox', '0 0 24 24');
  drawing.setAttribute('aria-hidden', 'true');
  const line = document.createElementNS(namespace, 'path');
  line.setAttribute('d', ICONS[icon === 'logo' ? 'chat' : icon]);
  drawing.appendChild(line);
  return drawing;
}
