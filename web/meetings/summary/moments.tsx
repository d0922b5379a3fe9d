/*
 * Gives the summary its buttons into the transcript, one for the whole of it and one for each
 * point with a known line. Both call the opener from the context, with null for the whole or with
 * the line's `seq`. The transcript is fetched only if there is an opener and the caller wants it;
 * until it arrives no button shows.
 */
import { useQuery } from '@tanstack/react-query';
import { MessageSquareText } from 'lucide-react';
import { type ReactNode, useContext } from 'react';
import type { MomentKind } from '#shared/vocabulary/meetings.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { meetingTranscriptQuery } from '../queries.ts';
import { TranscriptOpener } from '../transcript/opener.ts';
import { lineOfMoment } from '../transcript/rows.ts';
import style from './summary.module.css';

const LONGEST_NAME = 80;

/** What leads into the transcript, where there is one: to its top, and to where a point of the summary came up. */
export function useMoments(meetingId: string, isWanted: boolean) {
  const open = useContext(TranscriptOpener);
  const { data: view } = useQuery({
    ...meetingTranscriptQuery(meetingId),
    enabled: open !== null && isWanted,
  });
  const button = (words: string, name: string | undefined, seq: number | null) =>
    open && (
      <button
        type="button"
        aria-label={name}
        className={classes(text.link, text.small, style.see)}
        onClick={() => open(seq)}
      >
        {words}
      </button>
    );
  return {
    whole: view && view.lines.length > 0 && (
      <p className={style.whole}>
        <MessageSquareText />
        {button(translate('Read the whole meeting'), undefined, null)}
      </p>
    ),
    moment: (kind: MomentKind, index: number, item: string): ReactNode => {
      const seq = view ? lineOfMoment(view.moments, kind, index) : null;
      // Compared with null, as a `seq` of 0 would be falsy and yet a real line.
      if (seq === null) return null;
      // Cutting at 80 units can split an emoji in two; `toWellFormed` replaces the half that is
      // left.
      const cut = item.slice(0, LONGEST_NAME).toWellFormed();
      return button(
        translate('See the moment'),
        translate('See the moment for “{text}”', { text: cut }),
        seq,
      );
    },
  };
}
