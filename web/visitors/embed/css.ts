/*
 * Builds the whole style sheet of the bubble and its window as one string. Two small helpers write
 * the selectors, so the same rules serve a shadow root and, with an id, the page itself. The
 * values go into the text as they are, so the look must come from cleanDesign or be just as
 * strict.
 */
import { CHAT_CORNER_RADII, CHAT_WINDOW_SIZES, textColourOn } from '#shared/vocabulary/live-chat.ts';
import type { Look } from './clean-design.ts';

const FONT = 'system-ui,-apple-system,"Segoe UI",Roboto,sans-serif';

/**
 * The style of the bubble and its window. A website's own rules win over what stands in `:host`, unless it is important.
 * Where the browser has no shadow trees, `id` names the element in the page itself.
 */
export function cssFor(look: Look, id: string | null): string {
  const { color, shape, words, side, sideOffset, bottomOffset, hideOnPhones, size, corners } = look;
  const host = (state = '') => (id ? `#${id}${state}` : state ? `:host(${state})` : ':host');
  // In a shadow root a bare `button` is enough, and with a state it becomes `:host(.is-open)
  // button`. With an id the selector starts with that id, which keeps these rules off the
  // website's own buttons.
  const part = (name: string, state = '') => `${id || state ? `${host(state)} ` : ''}${name}`;
  const { width, height } = CHAT_WINDOW_SIZES[size];
  // A pill without words would be an empty bar, so it is drawn as the round button.
  const isPill = shape === 'pill' && words !== '';
  // The plain distance is written before this one: a browser that does not know `env()` drops the
  // calc and keeps the pixels.
  const bottom = (distance: number) => `calc(${distance}px + env(safe-area-inset-bottom,0px))`;
  // The window stands 72px above the button's offset, which is 56px of button and a 16px gap: an
  // offset of 16 puts it at 88px. The rules for phones come last because they override earlier
  // ones of equal weight.
  return `
${host()}{all:initial!important;position:fixed!important;${side}:${sideOffset}px!important;bottom:${bottomOffset}px!important;bottom:${bottom(bottomOffset)}!important;z-index:2147483000!important;font-family:${FONT}!important}
${part('button')}{position:relative;display:flex;align-items:center;justify-content:center;box-sizing:border-box;height:56px;margin:0;border:0;background:${color};color:${textColourOn(color)};cursor:pointer;box-shadow:0 6px 20px rgba(0,0,0,.25);font:600 15px/1 ${FONT};white-space:nowrap;${
    isPill ? 'gap:10px;padding:0 20px 0 16px;border-radius:999px' : 'width:56px;padding:0;border-radius:50%'
  }}
${part('button:focus-visible')}{outline:3px solid #9cc4ff;outline-offset:2px}
${part('svg')}{width:28px;height:28px;fill:none;stroke:currentColor;stroke-width:2;stroke-linecap:round;stroke-linejoin:round}
${part('img')}{width:32px;height:32px;border-radius:50%;object-fit:cover;background:#fff}
${part('i')}{display:none;position:absolute;top:4px;right:4px;box-sizing:border-box;width:12px;height:12px;border:2px solid #fff;border-radius:50%;background:#e5484d}
${part('.has-unread i')}{display:block}
${part('iframe')}{display:none;position:fixed;${side}:${sideOffset}px;bottom:${bottomOffset + 72}px;bottom:${bottom(bottomOffset + 72)};width:${width}px;height:${height}px;max-width:calc(100vw - 32px);max-height:calc(100vh - 110px);border:0;border-radius:${CHAT_CORNER_RADII[corners]}px;background:#fff;box-shadow:0 12px 40px rgba(0,0,0,.3)}
${part('iframe', '.is-open')}{display:block}
@media(max-width:480px){${part('iframe')}{left:0;right:0;bottom:0;width:100%;height:100%;max-width:none;max-height:none;border-radius:0}${part('button', '.is-open')}{display:none}${
    hideOnPhones ? `${host()}{display:none!important}` : ''
  }}`;
}
