/*
 * Lists saved chats as buttons that pass their id to `onOpen`; fetching and showing the chat is
 * left to the owner. While `busy` is set no row can be pressed, and the row being loaded has a
 * spinner.
 */
import type { SavedChatLine } from '#shared/records/sibbo.ts';
import { relativeTime } from '#web/foundation/format.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './talk.module.css';
import { askTurnText } from './turns.ts';

type EarlierChatsProps = {
  chats: readonly SavedChatLine[];
  busy: boolean;
  /** The one that is being fetched. */
  loading: string | null;
  onOpen: (id: string) => void;
};

/**
 * Without chats this is false, for which React draws nothing, so the heading never stands alone. A
 * row whose question gives no text gets a general name, so that its button can still be read out.
 */
export const EarlierChats = ({ chats, busy, loading, onOpen }: EarlierChatsProps) =>
  chats.length > 0 && (
    <section className={style.earlier}>
      <h3>{translate('Earlier chats')}</h3>
      <ul>
        {chats.map(({ id, ask, first, ticket, lastAt, answering }) => (
          <li key={id}>
            <PlainButton disabled={busy} aria-busy={loading === id || undefined} onClick={() => onOpen(id)}>
              <span dir="auto">{askTurnText(ask, first, ticket) || translate('Your chat with Sibbo')}</span>
              {loading === id && <Spinner />}
              {answering ? (
                <small>{translate('Sibbo is thinking…')}</small>
              ) : (
                <time dateTime={lastAt}>{relativeTime(lastAt)}</time>
              )}
            </PlainButton>
          </li>
        ))}
      </ul>
    </section>
  );
