/*
 * Tells the person, before posting, who can see the card. The wording depends on whether the place
 * is a channel and whether guests read it; the sentence that nothing leaves is shown only when the
 * guest count is 0.
 */
import { GuestReaders } from '#web/chat/public/guest-readers.tsx';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import type { GamePlace } from './game-place.ts';

/** Who will see what is posted. Where guests read along, it does leave the company. */
export function RecessPlaceNote({ place: { conversation } }: { place: GamePlace }) {
  // A person who was never written to has no conversation yet. The defaults then give the wording
  // for a conversation without guests.
  const { kind, title = '', guests = 0 } = conversation ?? {};
  const isChannel = kind === 'channel';
  if (guests === 0) {
    return (
      <p className={`${text.small} ${text.muted}`}>
        {isChannel
          ? translate('Posted in #{title}; everyone there can watch. Nothing leaves your vavado.', { title })
          : translate('Posted in this conversation; everyone there can watch. Nothing leaves your vavado.')}
      </p>
    );
  }
  return (
    <p className={`${text.small} ${text.muted}`}>
      {isChannel
        ? translate('Posted in #{title}; everyone there can watch.', { title })
        : translate('Posted in this conversation; everyone there can watch.')}
      <br />
      <GuestReaders guests={guests} />
    </p>
  );
}
