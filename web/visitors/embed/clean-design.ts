import {
  BUBBLE_ICONS,
  BUBBLE_SHAPES,
  BUBBLE_SIDES,
  CHAT_CORNERS,
  CHAT_SIZES,
  LIVE_CHAT_LIMITS,
  STANDARD_BUBBLE,
} from '#shared/vocabulary/live-chat.ts';

/** How the bubble and the window look, in values that may stand in a style sheet. */
export type Look = {
  color: string;
  icon: (typeof BUBBLE_ICONS)[number];
  shape: (typeof BUBBLE_SHAPES)[number];
  words: string;
  side: (typeof BUBBLE_SIDES)[number];
  sideOffset: number;
  bottomOffset: number;
  hideOnPhones: boolean;
  size: (typeof CHAT_SIZES)[number];
  corners: (typeof CHAT_CORNERS)[number];
};

type Given = Record<string, unknown> | undefined;

/** Takes of a design what it understands, and the standard look for the rest: nothing else ever reaches the website. */
export function cleanDesign(design?: unknown): Look {
  const { bubble, window } = (design || {}) as { bubble?: Given; window?: Given };
  const { color, icon, shape, words, side, sideOffset, bottomOffset, hideOnPhones } = bubble || {};
  const { size, corners } = window || {};
  return {
    color: /^#[0-9a-f]{6}$/i.test(color as string) ? (color as string) : STANDARD_BUBBLE.color,
    icon: within(BUBBLE_ICONS, icon, 'chat'),
    shape: within(BUBBLE_SHAPES, shape, 'round'),
    words: typeof words === 'string' ? words.slice(0, LIVE_CHAT_LIMITS.bubbleWords) : '',
    side: within(BUBBLE_SIDES, side, 'right'),
    sideOffset: px(sideOffset),
    bottomOffset: px(bottomOffset),
    hideOnPhones: hideOnPhones === true,
    size: within(CHAT_SIZES, size, 'standard'),
    corners: within(CHAT_CORNERS, corners, 'round'),
  };
}

const within = <Value>(values: readonly Value[], given: unknown, otherwise: Value): Value =>
  values.indexOf(given as Value) < 0 ? otherwise : (given as Value);

function px(given: unknown): number {
  const distance = Number(given);
  return distance >= 0 && distance <= LIVE_CHAT_LIMITS.bubbleOffset
    ? Math.round(distance)
    : STANDARD_BUBBLE.sideOffset;
}
