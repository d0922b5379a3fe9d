/*
 * Shows one file of a message as a button that saves it, with a thumbnail inside when it is a
 * picture. Both come through helpFetch with the chat's token and reach the browser as object URLs.
 * The thumbnail is fetched once the button is on the page, the full file only when it is pressed.
 * Object URLs hold memory until they are revoked, so both paths revoke what they made.
 */
import { Download } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { PersonChatMessage } from '#shared/records/live-chat.ts';
import { translate } from '#web/foundation/words.ts';
import { helpFetch } from '../public/help-fetch.ts';
import style from './visitor-page.module.css';

type ChatFileProps = { file: PersonChatMessage['files'][number]; chatToken: () => string };

const PATIENCE_MS = 10 * 60_000;

/** Browsers fetch pictures and downloads without the visitor's key, so the page fetches them itself. */
const bytesOf = async (id: string, token: string, query = ''): Promise<Blob> =>
  (await helpFetch(`/api/lc/chat/files/${id}${query}`, { token, patience: PATIENCE_MS })).blob();

/** Pressing it saves the file. */
export function ChatFile({ file: { id, name, picture }, chatToken }: ChatFileProps) {
  const [problem, setProblem] = useState(false);
  // Hooks have to run at every rendering, so a file that is no picture passes null and the hook
  // fetches nothing.
  const preview = usePreview(picture ? id : null, chatToken);
  async function save() {
    setProblem(false);
    try {
      // The token is asked for at the press, not at rendering, so a newer one is used.
      const address = URL.createObjectURL(await bytesOf(id, chatToken()));
      const link = document.createElement('a');
      link.href = address;
      link.download = name;
      link.click();
      // The browser has begun to read it by then.
      setTimeout(() => URL.revokeObjectURL(address), 60_000);
    } catch {
      setProblem(true);
    }
  }
  return (
    <>
      <button
        type="button"
        title={translate('Save {name}', { name })}
        className={picture ? style.picture : style.file}
        onClick={() => void save()}
      >
        {picture ? (
          <img src={preview} alt={name} />
        ) : (
          <>
            <Download />
            <span dir="auto">{name}</span>
          </>
        )}
      </button>
      {problem && <span role="alert">{translate('That did not work. Try again.|visitor')}</span>}
    </>
  );
}

function usePreview(id: string | null, chatToken: () => string): string | undefined {
  const [address, setAddress] = useState<string>();
  // `chatToken` has to stay the same function between renderings, or the thumbnail would be
  // fetched again each time.
  useEffect(() => {
    if (id === null) return undefined;
    let made: string | undefined;
    // Cleanup sets this, so a thumbnail that arrives too late makes no object URL: nobody would be
    // left to revoke it.
    let isGone = false;
    async function load(file: string) {
      const picture = await bytesOf(file, chatToken(), '?thumb=1');
      if (isGone) return;
      made = URL.createObjectURL(picture);
      setAddress(made);
    }
    // Without it, its name stands in its place.
    load(id).catch(() => {});
    return () => {
      isGone = true;
      if (made) URL.revokeObjectURL(made);
    };
  }, [id, chatToken]);
  return address;
}
