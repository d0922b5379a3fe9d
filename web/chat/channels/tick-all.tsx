import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './dialogs.module.css';

type TickAllProps = {
  /** What the list shows now. */
  shown: readonly string[];
  isSearching: boolean;
  ticked: readonly string[];
  onTick: (ticked: readonly string[]) => void;
};

/** Ticks a whole list, or clears it. What is ticked elsewhere stays, and so does the order. */
export function TickAll({ shown, isSearching, ticked, onTick }: TickAllProps) {
  if (shown.length < 2) return null;
  const missing = shown.filter((id) => !ticked.includes(id));
  return (
    <Button
      variant="ghost"
      size="sm"
      className={style.tickAll}
      onClick={() =>
        onTick(missing.length > 0 ? [...ticked, ...missing] : ticked.filter((id) => !shown.includes(id)))
      }
    >
      {label(missing.length === 0, isSearching)}
    </Button>
  );
}

function label(areTicked: boolean, isSearching: boolean): string {
  if (areTicked) return translate('Clear these');
  return isSearching ? translate('Select these') : translate('Select all');
}
