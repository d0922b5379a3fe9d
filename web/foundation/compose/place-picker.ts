import { placeBeside, visibleHeight } from '../ui/place-beside.ts';
import compose from './compose-box.module.css';

/** Beside the text box that its button belongs to, so that one sees what one writes. On phones it is a sheet. */
export function placePicker(picker: HTMLElement, button: HTMLElement): void {
  const box = button.closest<HTMLElement>(`.${compose.box}`) ?? button;
  if (matchMedia('(max-width: 640px)').matches) placeSheet(picker, box);
  else placeBeside(picker, box, { align: 'left', up: false });
}

/** At the foot of the screen, or right above a box that stands there. */
function placeSheet(sheet: HTMLElement, box: HTMLElement): void {
  const { top, bottom } = box.getBoundingClientRect();
  const { from, to } = visibleHeight();
  sheet.style.maxHeight = `${(to - from) / 2}px`;
  const height = sheet.offsetHeight;
  const isBoxInTheWay = to - bottom < height && top - from >= height;
  const end = isBoxInTheWay ? Math.min(top, to) : to;
  Object.assign(sheet.style, { left: '0', top: 'auto', bottom: `${innerHeight - end}px` });
}
