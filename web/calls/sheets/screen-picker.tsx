/*
 * Lists the screens and windows that can be shared, with their small pictures, and lets one be
 * chosen. Pressing a source only marks it; the share button sends its id to the desktop app, and
 * onPick follows once that has gone through. A failed listing and a failed choice show the same
 * notice.
 */
import { useQuery } from '@tanstack/react-query';
import { Monitor } from 'lucide-react';
import { useState } from 'react';
import { varnoDesktop } from '#web/foundation/host.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { screensQuery } from '../queries.ts';
import style from './screen-picker.module.css';

/** In the desktop app: which screen or window the others are to see. */
export function ScreenPicker({ onPick, onClose }: { onPick: () => void; onClose: () => void }) {
  const { data: sources, isError } = useQuery(screensQuery);
  // The id of the marked source, or null for none. Pressing the marked one again goes back to
  // null, which disables the share button.
  const [chosen, setChosen] = useState<string | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const share = async () => {
    try {
      // Awaited, so that the desktop app knows the source before onPick lets the caller go on. The
      // button is disabled while chosen is null, so the fallback only satisfies the type.
      await varnoDesktop?.chooseScreen(chosen ?? '');
      onPick();
    } catch {
      // The drawer stays open and the source stays marked, so the same choice can be tried again.
      setFailed(true);
    }
  };
  // Sets the order of the sections, screens before windows. The const assertion keeps each kind a
  // literal type for the comparison with a source's kind.
  const kinds = [
    { kind: 'screen', title: translate('Screens') },
    { kind: 'window', title: translate('Windows') },
  ] as const;
  return (
    <Drawer
      open
      wide
      onClose={onClose}
      title={translate('Choose what to share')}
      footer={
        <>
          <Button disabled={chosen === null} onClick={() => void share()}>
            {translate('Share')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      {(isError || hasFailed) && <Notice kind="error">{translate('The screen could not be shared.')}</Notice>}
      {!sources && !isError && <Loading />}
      {kinds.map(({ kind, title }) => {
        // Empty while the sources are loading and when there are none of this kind; in both cases
        // the section is left out together with its heading.
        const its = sources?.filter((source) => source.kind === kind) ?? [];
        return (
          its.length > 0 && (
            <section key={kind} className={style.kind}>
              <h3>{title}</h3>
              <div>
                {its.map(({ id, name, thumb }) => (
                  <button
                    key={id}
                    type="button"
                    aria-pressed={id === chosen}
                    onClick={() => setChosen(id === chosen ? null : id)}
                  >
                    {thumb ? <img src={thumb} alt="" /> : <Monitor />}
                    <span dir="auto" title={name}>
                      {name}
                    </span>
                  </button>
                ))}
              </div>
            </section>
          )
        );
      })}
    </Drawer>
  );
}
