import { useLayoutEffect } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';

const ID = 'select-tickets';

/** Starts the picking. Clearing a whole view takes the button away; whoever stood on it is on the view's tab then. */
export function SelectButton({ onSelect }: { onSelect: () => void }) {
  useLayoutEffect(
    () => () => {
      if (document.activeElement?.id === ID) focusTab();
    },
    [],
  );
  return (
    <Button id={ID} variant="ghost" size="sm" onClick={onSelect}>
      {translate('Select')}
    </Button>
  );
}

/** For the end of the picking. */
export function focusSelectButton(): void {
  const button = document.getElementById(ID);
  if (button) button.focus();
  else focusTab();
}

const focusTab = () =>
  document.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus({ preventScroll: true });
