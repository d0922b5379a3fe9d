/** How Sibbo listens in calls and presentations. */

/** `beatMs`: how often whoever listens tells so; `lostMs`: without a beat for so long, another device of the host may. */
export const listenSettings = {
  beatMs: 15_000,
  lostMs: 60_000,
  piece: {
    /** The longest piece of speech. */
    maxMs: 10_000,
    /** "No." takes no longer. For a cough the speech engine answers nothing. */
    minMs: 200,
    /** So much quiet ends a piece. */
    silenceMs: 700,
    /** What is louder counts as speech: the root mean square of its samples. */
    threshold: 400,
    /** Words begin more softly than that, such as "Friday". */
    leadMs: 200,
  },
  sessionHeader: 'x-listen-session',
  speakerHeader: 'x-audio-speaker',
} as const;

/** In a second of what is heard, as speech engines like it. */
export const LISTEN_RATE = 16_000;
