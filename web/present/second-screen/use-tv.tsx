/*
 * Opens the slide window on a TV if one is found, and otherwise brings up the help dialog. The
 * hook keeps a note and the help as state and returns them ready to render, null while there is
 * nothing to tell. The buttons for trying again run the same `show`, which looks for the screens
 * anew.
 */
import { useState } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import { findTv, isMirrored, type OtherScreen, openSlideWindow } from './slide-window.ts';
import { TvHelpDialog } from './tv-help-dialog.tsx';
import style from './use-tv.module.css';

/** `blocked`: the browser did not open the window. `drag`: it stands on this screen, and has to be moved. */
type Note = 'blocked' | 'drag' | null;

/** Shows the slides on a TV, or tells how to connect one. */
export function useTv(session: PresenterSession, fileId: string) {
  const [note, setNote] = useState<Note>(null);
  const [help, setHelp] = useState<{ mirrored: boolean } | null>(null);

  // Answers whether the window opened; if not, the note is already set.
  function open(tv: OtherScreen | null): boolean {
    const { key } = session.store.get();
    // The slide window hears the presenter under `key`, so without one there is no use in opening
    // it.
    if (key === null || !openSlideWindow(key, fileId, tv)) {
      setNote('blocked');
      return false;
    }
    session.tellOpeningWindow();
    return true;
  }
  async function show(): Promise<void> {
    // What the last attempt said must not stand beside the result of this one.
    setNote(null);
    setHelp(null);
    // Null also when the person refuses or the browser cannot tell its screens, so the help
    // appears then, too.
    const tv = await findTv();
    if (tv) open(tv);
    else setHelp({ mirrored: isMirrored() });
  }

  return {
    show: () => void show(),
    note: note && <TvNote note={note} onShow={() => void show()} onDismiss={() => setNote(null)} />,
    help: help && (
      <TvHelpDialog
        mirrored={help.mirrored}
        onOpen={() => {
          // The help closes either way. `drag` is set only after success, or it would replace the
          // `blocked` that `open` has just set.
          setHelp(null);
          if (open(null)) setNote('drag');
        }}
        onCheck={() => void show()}
        onClose={() => setHelp(null)}
      />
    ),
  };
}

type TvNoteProps = { note: NonNullable<Note>; onShow: () => void; onDismiss: () => void };

function TvNote({ note, onShow, onDismiss }: TvNoteProps) {
  return (
    <div className={style.note}>
      <Notice kind={note === 'blocked' ? 'warn' : 'info'}>
        {note === 'blocked'
          ? translate(
              'Your browser stopped the slide window from opening. Press Open the slides on the TV. If it is stopped again, allow pop-ups for Halvo Varno in the address bar.',
            )
          : translate('Drag the slide window onto the TV, then click it to go full screen.')}
        <span className={style.actions}>
          {note === 'blocked' && (
            <Button size="sm" onClick={onShow}>
              {translate('Open the slides on the TV')}
            </Button>
          )}
          <Button variant="secondary" size="sm" onClick={onDismiss}>
            {translate('Dismiss')}
          </Button>
        </span>
      </Notice>
    </div>
  );
}
