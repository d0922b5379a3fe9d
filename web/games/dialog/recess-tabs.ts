import type { VavadoSettings } from '#shared/records/settings.ts';
import { wordKey } from '#shared/words.ts';
import { BreakTab } from './break-tab.tsx';
import { BreatheTab } from './breathe-tab.tsx';
import { PlayTab } from './play-tab.tsx';
import type { RecessTab } from './recess-tab.ts';

const hasGames = (settings: VavadoSettings | undefined) => settings?.recessGames !== false;

/** What one can do in the dialog. Each further way to take a break is a line here. */
export const recessTabs: readonly RecessTab[] = [
  { value: 'play', label: wordKey('Play|games'), isOn: hasGames, isPosting: true, Panel: PlayTab },
  { value: 'break', label: wordKey('Break'), isOn: hasGames, isPosting: true, Panel: BreakTab },
  {
    value: 'breathe',
    label: wordKey('Breathe'),
    isOn: (settings) => settings?.recessBreathe !== false,
    isPosting: false,
    Panel: BreatheTab,
  },
];
