/*
 * Finds the theme in effect among the known themes and gives back its dark flag.
 */
import { THEMES } from '#shared/vocabulary/appearance.ts';
import { effectiveTheme, useAppearance } from '#web/foundation/look/appearance.ts';

/** Whether the board is dark paper. */
export function useIsDark(): boolean {
  const theme = effectiveTheme(useAppearance());
  // A theme that is not in the list counts as light.
  return THEMES.some(({ id, dark }) => id === theme && dark);
}
