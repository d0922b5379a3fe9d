/** Lets the page look as the organization has designed it. */
import type { LiveChatDesign } from '#shared/rules/live-chat.ts';
import { CHAT_CORNER_RADII, textColourOn } from '#shared/vocabulary/live-chat.ts';

/**
 * Names stand in order of preference and end in a generic family, for devices that have none of
 * them. The type demands an entry for each font a design can name.
 */
const FONTS: Record<LiveChatDesign['window']['font'], string> = {
  system: 'system-ui, -apple-system, "Segoe UI", Roboto, sans-serif',
  classic: '"Helvetica Neue", Helvetica, Arial, sans-serif',
  rounded: 'ui-rounded, "Hiragino Maru Gothic ProN", "Arial Rounded MT Bold", Nunito, Quicksand, sans-serif',
  serif: 'ui-serif, Georgia, Cambria, "Times New Roman", serif',
  mono: 'ui-monospace, "SF Mono", "Cascadia Mono", Menlo, Consolas, monospace',
};

/**
 * Writes to the document's root element, so the look holds for the whole page, and another call
 * replaces the earlier values.
 */
export function showDesign(
  { accent, theme, corners, font }: LiveChatDesign['window'],
  deviceIsDark: boolean,
): void {
  const { dataset, style } = document.documentElement;
  // What the device prefers counts only when the theme is 'auto'.
  dataset.theme = theme === 'dark' || (theme === 'auto' && deviceIsDark) ? 'ink' : 'mist';
  // The smaller radius follows the chosen one up to 8: 4 gives 4, and 20 gives 8.
  const radius = CHAT_CORNER_RADII[corners];
  const values = {
    '--accent': accent,
    '--on-accent': textColourOn(accent),
    // Words in the accent colour could be too pale to read.
    '--accent-text': 'var(--text)',
    '--focus': 'var(--text-2)',
    '--font': FONTS[font],
    '--radius-l': `${radius}px`,
    '--radius-m': `${Math.min(radius, 8)}px`,
  };
  for (const [name, value] of Object.entries(values)) style.setProperty(name, value);
}
