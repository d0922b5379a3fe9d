/*
 * Loads a meeting's transcript and shows it as a searchable list that can open at a given line.
 * The search words are folded, matched against all lines joined into one text, and mapped back to
 * lines; those decide which rows appear, which match is current and where the page scrolls. Rows
 * are drawn in nested chunks, by need or when they come near the screen, so that a long meeting
 * stays quick. A line must be drawn before it can be scrolled to, so the chunks learn of the
 * wanted line during render and the scrolling waits for an effect.
 */
import { useQuery } from '@tanstack/react-query';
import { ArrowLeft, ChevronDown, ChevronUp, Pause, Search, TriangleAlert } from 'lucide-react';
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { partsOf } from '#shared/parts-of.ts';
import type { TranscriptView } from '#shared/records/meetings.ts';
import type { MomentKind } from '#shared/vocabulary/meetings.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { clockIn, formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { prefersReducedMotion } from '#web/foundation/look/reduced-motion.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { scrollerOf, useInSight } from '#web/foundation/ui/use-in-sight.ts';
import { translate } from '#web/foundation/words.ts';
import { meetingLiveQuery, meetingTranscriptQuery } from '../queries.ts';
import { type Gap, kindsByLine, type Line, type Row, transcriptRows } from './rows.ts';
import { asSearched, folded, linesWith, markedPieces, matchesIn, wholeText } from './search.ts';
import style from './transcript.module.css';

type ReaderProps = {
  /** The line at which it opens. */
  at: number | null;
  onBack: () => void;
};

type BackProps = Pick<ReaderProps, 'onBack'> & {
  /** Some meetings have none, and are read all the same. */
  hasSummary: boolean;
};

/** All that Sibbo heard in a meeting. */
export function TranscriptScreen({ meetingId, at, onBack }: ReaderProps & { meetingId: string }) {
  const { data: view, error } = useQuery(meetingTranscriptQuery(meetingId));
  // The screen before has asked for it.
  const { data: record } = useQuery({ ...meetingLiveQuery(meetingId), enabled: false });
  // The record is not fetched from here, only read from the cache. If nothing is there, the button
  // just says “Back”.
  const back = { onBack, hasSummary: Boolean(record?.summary) };
  if (view) return <TranscriptReader view={view} at={at} {...back} />;
  return (
    <div className={style.transcript}>
      <BackButton {...back} />
      {error ? <ErrorNotice error={error} /> : <Loading />}
    </div>
  );
}

const BackButton = ({ onBack, hasSummary }: BackProps) => (
  <div className={style.back}>
    <Button variant="ghost" size="sm" icon={<ArrowLeft className="icon-flip" />} onClick={onBack}>
      {hasSummary ? translate('Back to the summary') : translate('Back')}
    </Button>
  </div>
);

function TranscriptReader({ view, at, ...back }: BackProps & { view: TranscriptView; at: number | null }) {
  const { meeting, deletedAt, sample, lines } = view;
  const { wholeDay, longDate } = clockIn(meeting.timeZone ?? '');
  return (
    <div className={style.transcript}>
      <BackButton {...back} />
      <p className={style.day}>{wholeDay(meeting.startedAt)}</p>
      {sample && (
        <p>
          <Badge tone="peach">{translate('Sample, not real')}</Badge>
        </p>
      )}
      {deletedAt && (
        <p className={text.soft}>
          {translate('The transcript was deleted on {date}.', { date: longDate(deletedAt) })}
        </p>
      )}
      {!deletedAt && lines.length === 0 && (
        <p className={text.soft}>{translate('Nothing was said while Sibbo was listening.')}</p>
      )}
      {!deletedAt && lines.length > 0 && <SaidLines view={view} at={at} />}
    </div>
  );
}

type Match = { seq: number; number: number };
const FLASH_MS = 4500;
/** The lines around it may still be laid out. */
const SETTLED_MS = [150, 400];

/**
 * Holds the search and the place in it. `position` counts through all matches of the meeting, and
 * `match` turns that into a line and a number within it, from 0, which is what `TranscriptLine`
 * needs to mark the current one.
 */
function SaidLines({ view, at }: { view: TranscriptView; at: number | null }) {
  const { lines, gaps, moments, meeting } = view;
  const list = useRef<HTMLDivElement>(null);
  const [words, setWords] = useState('');
  const [position, setPosition] = useState(0);
  const [flashing, setFlashing] = useState(at);
  // The input follows `words` at once, while the search works on the deferred value, so typing
  // does not wait for the whole transcript to be searched.
  const sought = asSearched(useDeferredValue(words));

  const clock = useMemo(() => clockIn(meeting.timeZone ?? '').time24, [meeting.timeZone]);
  const kinds = useMemo(() => kindsByLine(moments), [moments]);
  const isSearching = sought !== '';
  // Hangs on whether there is a search, not on its words: the folded text is built once and kept
  // while somebody types on.
  const whole = useMemo(() => (isSearching ? wholeText(lines) : null), [lines, isSearching]);
  // One entry for each match, in order, so a line with three matches is in here three times.
  const matches = useMemo(() => (whole ? linesWith(whole, sought) : []), [whole, sought]);
  const rows = useMemo(
    () =>
      transcriptRows(
        lines,
        gaps,
        isSearching ? new Set([...new Set(matches)].map((place) => lines[place]?.seq ?? -1)) : null,
      ),
    [lines, gaps, isSearching, matches],
  );
  // Keeps the position within the matches when there are fewer of them. With none it is -1, and
  // `place` and `match` are then undefined.
  const shown = Math.min(position, matches.length - 1);
  const place = matches[shown];
  // With matches in lines [4, 9, 9, 9] and `shown` 3, the line is 9, its first match is at 1, and
  // the number is 2. A step within the same line makes a new object too, so the scroll effect runs
  // again.
  const match = useMemo((): Match | undefined => {
    const seq = place === undefined ? undefined : lines[place]?.seq;
    return seq === undefined || place === undefined
      ? undefined
      : { seq, number: shown - matches.indexOf(place) };
  }, [lines, matches, place, shown]);

  useEffect(() => {
    if (flashing === null) return undefined;
    const timer = setTimeout(() => setFlashing(null), FLASH_MS);
    return () => clearTimeout(timer);
  }, [flashing]);
  useEffect(() => goTo(list.current, at), [at]);
  // Without a search there is no match, and null leaves the page where it is. The returned cleanup
  // stops the scrolling still waiting for the match before.
  useEffect(() => goTo(list.current, match?.seq ?? null), [match]);
  useScrollBack(list, sought !== '');

  const step = (by: 1 | -1) => {
    // Wraps around at both ends. Adding the length keeps the sum from going below zero: from 0
    // back among 5 it is 4, from 4 on it is 0.
    if (matches.length > 0) setPosition((shown + by + matches.length) % matches.length);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    step(event.shiftKey ? -1 : 1);
  };
  const wanted = match?.seq ?? at;
  // What fills the screen is drawn first, the rest right after it.
  const isFirst = useDeferredValue(false, true);
  // `isFirst` is true for the first render only. That one stops at the first chunk, unless there
  // is a line to open at: the effect looks for it right after drawing, so all rows must be there.
  const groups = partsOf(isFirst && at === null ? rows.slice(0, CHUNK) : rows, GROUP);
  // The first rows are drawn without waiting to be seen. A part with the wanted line has to be
  // drawn as well, or `goTo` would find no element to scroll to.
  const isNeeded = (part: readonly Row[]) =>
    part[0] === rows[0] || part.some((row) => 'line' in row && row.line.seq === wanted);
  // The words are part of each group's key below, so a new search starts its chunks afresh and
  // none stays drawn because of an earlier one.
  return (
    <>
      <div role="search" className={style.search}>
        <label className={controls.search}>
          <Search />
          <input
            type="search"
            aria-label={translate('Search this meeting')}
            placeholder={translate('Search this meeting')}
            autoComplete="off"
            spellCheck={false}
            enterKeyHint="search"
            value={words}
            onChange={({ target }) => {
              setWords(target.value);
              setPosition(0);
            }}
            onKeyDown={onKeyDown}
          />
        </label>
        {words.trim() !== '' && (
          <>
            <span role="status">
              {matches.length > 0
                ? translate('{n} of {total}', {
                    n: formatNumber(shown + 1),
                    total: formatNumber(matches.length),
                  })
                : translate('Nothing found for “{words}”', { words: words.trim() })}
            </span>
            <IconButton
              size="sm"
              label={translate('Previous match')}
              icon={<ChevronUp />}
              disabled={matches.length === 0}
              onClick={() => step(-1)}
            />
            <IconButton
              size="sm"
              label={translate('Next match')}
              icon={<ChevronDown />}
              disabled={matches.length === 0}
              onClick={() => step(1)}
            />
          </>
        )}
      </div>
      <div ref={list} className={style.lines}>
        {groups.map((group, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- rows come and go with a search, their places stay
          <Chunk key={`${sought}${index}`} rows={group.length} isNeeded={isNeeded(group)}>
            {() =>
              partsOf(group, CHUNK).map((chunk, place) => (
                // oxlint-disable-next-line react/no-array-index-key
                <Chunk key={place} rows={chunk.length} isNeeded={isNeeded(chunk)}>
                  {() =>
                    chunk.map((row, at) =>
                      'gap' in row ? (
                        // oxlint-disable-next-line react/no-array-index-key -- two pauses may begin at once
                        <GapRow key={`gap${at}`} gap={row.gap} clock={clock} />
                      ) : (
                        <TranscriptLine
                          key={row.line.seq}
                          line={row.line}
                          head={row.head}
                          time={clock(row.line.at)}
                          kinds={kinds.get(row.line.seq)}
                          flashes={flashing === row.line.seq}
                          sought={sought}
                          current={match?.seq === row.line.seq ? match.number : null}
                        />
                      ),
                    )
                  }
                </Chunk>
              ))
            }
          </Chunk>
        ))}
      </div>
    </>
  );
}

/** Scrolls to a line. A long way there is jumped: on it, thousands of lines would take their room, and the line would move on. */
function goTo(list: HTMLElement | null, seq: number | null): (() => void) | undefined {
  if (seq === null) return undefined;
  // Looks the line up anew at each run, since rows drawn in the meantime can move it. If it is not
  // there, nothing scrolls.
  const go = () => {
    const line = list?.querySelector(`[data-seq="${seq}"]`);
    const isFar = Math.abs(line?.getBoundingClientRect().top ?? 0) > 2 * innerHeight;
    line?.scrollIntoView({
      block: 'center',
      behavior: isFar || prefersReducedMotion() ? 'instant' : 'smooth',
    });
  };
  go();
  const timers = SETTLED_MS.map((wait) => setTimeout(go, wait));
  return () => timers.forEach(clearTimeout);
}

/** Whoever clears a search is where they were before it. */
function useScrollBack(list: { current: HTMLElement | null }, isSearching: boolean): void {
  // Layout effects run before the plain effect that goes to the first match, so `top` is read
  // before that scrolls. The cleanup runs when the search ends, and waits a frame so that the full
  // list is back before it scrolls.
  useLayoutEffect(() => {
    if (!isSearching || !list.current) return undefined;
    const scroller = scrollerOf(list.current) ?? document.scrollingElement;
    const top = scroller?.scrollTop ?? 0;
    return () => {
      requestAnimationFrame(() => scroller?.scrollTo({ top, behavior: 'instant' }));
    };
  }, [list, isSearching]);
}

/** Four hours have thousands of lines: they are drawn where somebody comes near them. */
const CHUNK = 60;
/** So many are one element until then: each that waits to come into sight costs a little. */
const GROUP = 20 * CHUNK;
/**
 * A guess at the height of a row, for the room kept by those not drawn: 60 rows keep 2880 pixels.
 * Without it they would have no height and come into sight together.
 */
const ROW_PX = 48;

/**
 * `children` is a function so that nothing in it is built until it is drawn. This is used in two
 * layers: a group keeps the room of its rows, and once drawn makes chunks that each wait in turn.
 */
function Chunk({ rows, isNeeded, children }: { rows: number; isNeeded: boolean; children: () => ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  const isInSight = useInSight(ref, { ahead: '1200px', once: true });
  const [wasNeeded, setNeeded] = useState(isNeeded);
  // Set during render, so React renders again at once. It remembers the need, or a chunk could
  // empty itself when the search moves on to another match.
  if (isNeeded && !wasNeeded) setNeeded(true);
  const isDrawn = isInSight || wasNeeded || isNeeded;
  return (
    <div ref={ref} style={isDrawn ? undefined : { minBlockSize: rows * ROW_PX }}>
      {isDrawn && children()}
    </div>
  );
}

function GapRow({ gap: { from, to, isLost = false }, clock }: { gap: Gap; clock: (time: string) => string }) {
  const times = { from: clock(from), to: to ? clock(to) : '' };
  return (
    <p className={classes(style.gap, isLost && style.lost)}>
      {isLost ? <TriangleAlert /> : <Pause />}
      {isLost ? lostWords(times) : pausedWords(times)}
    </p>
  );
}

type Times = { from: string; to: string };

const pausedWords = ({ from, to }: Times) =>
  to ? translate('Paused from {from} to {to}', { from, to }) : translate('Paused from {from}', { from });

function lostWords({ from, to }: Times): string {
  if (!to)
    return translate('Sibbo could not listen from {from} on. What was said then is missing.', { from });
  // Both are clock times already, so a gap too short to show as two times reads as a moment.
  return from === to
    ? translate('Sibbo could not listen for a moment at {from}. What was said then is missing.', { from })
    : translate('Sibbo could not listen from {from} to {to}. What was said then is missing.', { from, to });
}

const momentLabels: Record<MomentKind, Word> = {
  decision: wordKey('Decision'),
  todo: wordKey('To do'),
  question: wordKey('Question'),
  number: wordKey('Number'),
  client: wordKey('Client'),
  marked: wordKey('Marked'),
};
const momentTones: Record<MomentKind, Tone> = {
  decision: 'good',
  todo: 'lilac',
  question: 'lemon',
  number: 'sky',
  client: 'mint',
  marked: 'peach',
};

type TranscriptLineProps = {
  line: Line;
  head: boolean;
  time: string;
  kinds: readonly MomentKind[] | undefined;
  flashes: boolean;
  /** What somebody searches; empty where nobody does. */
  sought: string;
  current: number | null;
};

/**
 * Memoised, so a step through the matches redraws only the lines it leaves and reaches. That holds
 * as long as the props stay the same values: `time` is text, and `kinds` comes from a map that is
 * kept.
 */
export const TranscriptLine = memo(
  ({ line, head, time, kinds, flashes, sought, current }: TranscriptLineProps) => {
    const { seq, who, text: said, at } = line;
    // Folding here must be the same as in `wholeText`, or `current` would point at the wrong
    // match. Said “Café, café” and sought “cafe”, the ranges are 0 to 4 and 6 to 10 of the
    // original, so the accents stay in what is shown.
    const matches = sought === '' ? [] : matchesIn(folded(said), sought, said.length);
    return (
      <div
        data-seq={seq}
        aria-current={flashes || undefined}
        className={classes(style.line, head && style.head, flashes && style.flashes)}
      >
        {head && <b dir="auto">{who.me ? translate('You') : (who.name ?? who.label)}</b>}
        <time dateTime={at}>{time}</time>
        <p dir="auto">
          {matches.length === 0
            ? said
            : markedPieces(said, matches, current).map((piece, place) =>
                piece.mark === 'none' ? (
                  piece.text
                ) : (
                  // oxlint-disable-next-line react/no-array-index-key -- pieces of a text have nothing but their places
                  <mark key={place} data-current={piece.mark === 'current' || undefined}>
                    {piece.text}
                  </mark>
                ),
              )}
        </p>
        {kinds && (
          <span className={style.moments}>
            {kinds.map((kind) => (
              <Badge key={kind} tone={momentTones[kind]}>
                {translate(momentLabels[kind])}
              </Badge>
            ))}
          </span>
        )}
      </div>
    );
  },
);
