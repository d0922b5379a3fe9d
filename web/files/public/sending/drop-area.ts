/**
 * Files can be dropped anywhere on a screen that has a composer. One set of handlers for the whole page finds the
 * place under the pointer, lights it up and says where the files will go.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { translate } from '#web/foundation/words.ts';
import { droppedFiles } from '../../drop/dropped-files.ts';
import type { DropNote } from '../../drop/folder-walk.ts';
import style from './drop-area.module.css';

type TakeFiles = (files: File[], note?: DropNote) => void;
type Area = { label: string; onFiles: TakeFiles };

/** For the part of a screen whose dropped files go to the composer inside it. */
export const dropAreaMark = { 'data-drop-area': '' };

const areas = new WeakMap<Element, Area>();

/**
 * Makes the nearest marked part around an element a place for files, or the element itself. Without `onFiles` nothing
 * can be dropped there, and the element may be missing.
 */
export function useDropArea(
  inside: RefObject<Element | null>,
  label: string,
  onFiles: TakeFiles | undefined,
): void {
  const takesFiles = onFiles !== undefined;
  const take = useEffectEvent<TakeFiles>((...dropped) => onFiles?.(...dropped));
  useEffect(() => {
    const place = inside.current?.closest('[data-drop-area]') ?? inside.current;
    if (!place || !takesFiles) return undefined;
    listenOnce();
    const area: Area = { label, onFiles: (...dropped) => take(...dropped) };
    areas.set(place, area);
    place.toggleAttribute('data-drop-ok', true);
    return () => {
      // Another composer may have come in its place.
      if (areas.get(place) !== area) return;
      areas.delete(place);
      place.removeAttribute('data-drop-ok');
      place.removeAttribute('data-drop-target');
    };
  }, [inside, label, takesFiles]);
}

let listens = false;

function listenOnce(): void {
  if (listens) return;
  listens = true;
  addEventListener('dragenter', onDrag, true);
  addEventListener('dragover', onDrag, true);
  addEventListener('dragend', clear, true);
  addEventListener('drop', (event) => void onDrop(event), true);
}

let target: Element | null = null;
let sign: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

function onDrag(event: DragEvent): void {
  const data = event.dataTransfer;
  if (!data?.types.includes('Files')) return;
  event.preventDefault();
  const place = placeUnder(event);
  const area = place && areas.get(place);
  data.dropEffect = area ? 'copy' : 'none';
  document.documentElement.toggleAttribute('data-dragging-files', true);
  if (place !== target) {
    target?.removeAttribute('data-drop-target');
    place?.toggleAttribute('data-drop-target', true);
    target = place;
  }
  sign ??= newSign();
  sign.textContent = area?.label ?? translate('Drop on a conversation, an email or a discussion to attach');
  sign.toggleAttribute('data-nowhere', !area);
  moveSign(sign, event);
  // A drag that leaves the window sends no last event.
  clearTimeout(timer);
  timer = setTimeout(clear, 400);
}

async function onDrop(event: DragEvent): Promise<void> {
  const data = event.dataTransfer;
  if (!data?.types.includes('Files')) return;
  // The browser would leave the app and open the file.
  event.preventDefault();
  const place = placeUnder(event);
  const area = place && areas.get(place);
  clear();
  if (!area) return;
  const { files, note } = await droppedFiles(data);
  if (files.length > 0 || note) area.onFiles(files, note);
}

function placeUnder({ target }: Event): Element | null {
  let element = target instanceof Element ? target : ((target as Node | null)?.parentElement ?? null);
  while (element && !areas.has(element)) element = element.parentElement;
  return element;
}

function newSign(): HTMLElement {
  const element = document.createElement('div');
  element.className = style.sign ?? '';
  element.popover = 'manual';
  element.ariaHidden = 'true';
  document.body.append(element);
  element.showPopover?.();
  return element;
}

const MARGIN = 8;

/** Beside the pointer, inside the window. */
function moveSign(element: HTMLElement, { clientX, clientY }: DragEvent): void {
  const { clientWidth, clientHeight } = document.documentElement;
  const x = Math.max(MARGIN, Math.min(clientX + 14, clientWidth - element.offsetWidth - MARGIN));
  const y = Math.min(clientY + 18, clientHeight - element.offsetHeight - MARGIN);
  element.style.translate = `${x}px ${y}px`;
}

function clear(): void {
  clearTimeout(timer);
  document.documentElement.removeAttribute('data-dragging-files');
  target?.removeAttribute('data-drop-target');
  target = null;
  sign?.remove();
  sign = null;
}
