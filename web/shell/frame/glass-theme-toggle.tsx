/*
 * Switches between the two glass themes. The pressed state comes from the theme in effect, which
 * can differ from the stored one while the look follows the device.
 */
import { Moon, Sun } from 'lucide-react';
import { inEnglish } from '#shared/words.ts';
import { effectiveTheme, setAppearance, useAppearance } from '#web/foundation/look/appearance.ts';
import { translate } from '#web/foundation/words.ts';
import style from './top-bar.module.css';

/** The two glass themes, one press apart. Only shown in one of them. */
export function GlassThemeToggle() {
  const look = useAppearance();
  const shown = effectiveTheme(look);
  if (shown !== 'glass' && shown !== 'glassnight') return null;

  function chooseGlass() {
    // Tries the choice out before storing it. If `glass` would still come out as `glassnight`,
    // following the device has to end too, or the press would change nothing; otherwise
    // `followDevice` is left as it was.
    const staysNight = effectiveTheme({ ...look, theme: 'glass' }) === 'glassnight';
    setAppearance(staysNight ? { theme: 'glass', followDevice: false } : { theme: 'glass' });
  }
  return (
    <div role="group" aria-label={translate('Theme')} className={style.themes}>
      <button type="button" aria-pressed={shown === 'glass'} onClick={chooseGlass}>
        <Sun />
        {inEnglish('Glass')}
      </button>
      <button
        type="button"
        aria-pressed={shown === 'glassnight'}
        onClick={() => setAppearance({ theme: 'glassnight' })}
      >
        <Moon />
        {inEnglish('Glass Night')}
      </button>
    </div>
  );
}
