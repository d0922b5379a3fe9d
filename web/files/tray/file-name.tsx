/*
 * Shows a file name as a button that turns into a text box for the part before the ending.
 * `NameBox` saves on Enter or when it loses the focus, and Escape closes it without saving. Both
 * ways end in `close`, which swaps the button back in. `isDone` sees to it that one edit is
 * finished only once.
 */
import { Pencil } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { splitFileName } from '#shared/vocabulary/files.ts';
import text from '#web/foundation/look/text.module.css';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './upload-tray.module.css';

type FileNameProps = { name: string; rename: (stem: string) => Promise<void> };

/** A file's name, which a press opens for editing. Its ending stays as it is. */
export function FileName({ name, rename }: FileNameProps) {
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);

  function close() {
    // The box still has the focus when a key closes it.
    const byKey = document.activeElement instanceof HTMLInputElement;
    // The button has to be in the page before it can take the focus; without the synchronous
    // update its ref would still be empty on the next line.
    flushSync(() => setIsOpen(false));
    if (byKey) button.current?.focus();
  }
  if (isOpen) return <NameBox name={name} rename={rename} close={close} />;
  return (
    <button
      ref={button}
      type="button"
      className={style.name}
      aria-label={translate('Rename {name}', { name })}
      title={name}
      onClick={() => setIsOpen(true)}
    >
      <span className={text.clip} dir="auto">
        {name}
      </span>
      <Pencil />
    </button>
  );
}

function NameBox({ name, rename, close }: FileNameProps & { close: () => void }) {
  const toast = useToast();
  const box = useRef<HTMLInputElement>(null);
  const { stem, ext } = splitFileName(name);
  const [typed, setTyped] = useState(stem);
  // A ref and not state, because a blur can follow a key at once, before another render. After
  // Escape it keeps that blur from saving what was given up.
  const isDone = useRef(false);
  useEffect(() => {
    box.current?.focus();
    box.current?.select();
  }, []);

  async function save() {
    if (isDone.current) return;
    isDone.current = true;
    try {
      const wanted = typed.trim();
      // Empty or unchanged text closes the box without a request: for `report.pdf`, typing `report
      // ` with a trailing space is no change.
      if (wanted && wanted !== stem) await rename(wanted);
      close();
    } catch (error) {
      // After a failure the box stays open with what was typed, and Enter or leaving it may try
      // again.
      isDone.current = false;
      const reason = error instanceof Error && error.message;
      toast(reason || translate('The file could not be renamed.'), 'error');
    }
  }

  function onKeyDown(event: KeyboardEvent) {
    // An Enter that only confirms a composed character, as in Japanese input, must not save.
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    // Neither sends the form around the box nor closes the dialog.
    event.preventDefault();
    if (event.key === 'Enter') void save();
    else if (!isDone.current) {
      // Set before closing, so that a later blur finds the edit finished. While a save is running,
      // Escape does nothing.
      isDone.current = true;
      close();
    }
  }

  return (
    // Endings are written from left to right, whatever the name.
    <span className={style.naming} dir="ltr">
      <input
        ref={box}
        aria-label={translate('File name')}
        value={typed}
        dir="auto"
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={onKeyDown}
        onBlur={() => void save()}
      />
      {ext}
    </span>
  );
}
