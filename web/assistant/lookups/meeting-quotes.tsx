/*
 * Shows the quotes behind an answer about meetings, each with its day, its minute and its speaker
 * where known. Cards of other look-ups are passed over, and without any quote nothing is drawn.
 */
import type { AnswerCard, AnswerSource } from '#shared/records/sibbo.ts';
import { atNoon, dayWithoutYear } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';
import { LockLine } from './frame.tsx';
import style from './lookups.module.css';

type MeetingQuotesProps = { cards: readonly AnswerCard[]; sources: readonly AnswerSource[] };
const QUOTES_SHOWN = 3;

function pickMeetingQuotes({ cards, sources }: MeetingQuotesProps) {
  // flatMap filters and maps in one go: an empty array drops a source that is no meeting, and an
  // id string is added whole.
  const named = new Set(sources.flatMap(({ kind, id }) => (kind === 'meeting' ? id : [])));
  return cards.flatMap((card) => {
    if (card.tool !== 'meetings.search') return [];
    const { hits } = card.data;
    const used = hits.filter(({ meetingId }) => named.has(meetingId));
    // The choice is made for each card on its own. Hits from named meetings all show, without a
    // limit; a card with none falls back to its first three. Two cards of five hits, one with two
    // named, give 2 + 3 = 5 quotes.
    return used.length > 0 ? used : hits.slice(0, QUOTES_SHOWN);
  });
}

/** What people said, behind an answer about meetings. */
export function MeetingQuotes(found: MeetingQuotesProps) {
  const quotes = pickMeetingQuotes(found);
  if (quotes.length === 0) return null;
  return (
    <section className={style.card}>
      <ol aria-label={translate('Where this came from')} className={style.quotes}>
        {quotes.map(({ meetingId, on, minute, who, text: said }, place) => {
          const day = dayWithoutYear(atNoon(on));
          return (
            // oxlint-disable-next-line react/no-array-index-key -- the same words may have been found twice
            <li key={`${meetingId}${place}`}>
              <b>{minute ? translate('{day} · {time}', { day, time: minute }) : day}</b>
              <p dir="auto">{who ? translate('{who}: “{text}”', { who, text: said }) : said}</p>
            </li>
          );
        })}
      </ol>
      <LockLine>{translate('Searches only meetings you were in or that were shared with you.')}</LockLine>
    </section>
  );
}
