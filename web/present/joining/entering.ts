/** What the page of a presentation asks before anybody follows, and where each answer leads. */
import type { PresentationInfo, PresentationJoin } from '#shared/records/presentations.ts';
import { fetchWhole, jsonOf } from '#web/foundation/fetch-whole.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { playSibboNotice } from '#web/meetings/public/sibbo-notice.tsx';
import type { Slides } from '../following/follower.ts';

type Ended = { step: 'over'; how: 'ended' | 'left' };
type Tries = { step: 'tries' };

export type GuestStep =
  | { step: 'loading' | 'error' }
  | { step: 'name'; info: PresentationInfo }
  | { step: 'follow'; slides: Slides }
  | Ended
  | Tries;

/** They stay where they were, and read why. */
type Problem = { problem: string };

const ENDED: Ended = { step: 'over', how: 'ended' };
const TRIES: Tries = { step: 'tries' };

export const MOST_NAME = 40;

/** `key`: of a link, or a code. */
const addressOf = (key: string) => `/api/p/${encodeURIComponent(key)}`;

export async function askWhatItIs(key: string, signal: AbortSignal): Promise<GuestStep> {
  try {
    const { status, bytes } = await fetchWhole(addressOf(key), { signal });
    if (status === 404) return ENDED;
    if (status === 429) return TRIES;
    return status === 200 ? { step: 'name', info: jsonOf<PresentationInfo>(bytes) } : { step: 'error' };
  } catch {
    return { step: 'error' };
  }
}

/** `ready`: a member who comes from a card in chat is in already. `onProgress`: how much of the slides is there, from 0 to 1. */
export async function enter(
  key: string,
  name: string,
  ready: PresentationJoin | undefined,
  onProgress: (part: number) => void,
): Promise<GuestStep | Problem> {
  try {
    const join = ready ?? (await askToJoin(key, name));
    return 'title' in join ? await openSlides(join, onProgress) : join;
  } catch {
    return { problem: translate('Could not join. Check your connection and try again.') };
  }
}

async function askToJoin(key: string, name: string): Promise<PresentationJoin | Ended | Tries | Problem> {
  const { status, bytes } = await fetchWhole(`${addressOf(key)}/join`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-Ketto-Request': '1' },
    // Members come back under their own, which may be longer.
    body: JSON.stringify({ name: name.slice(0, MOST_NAME) }),
  });
  switch (status) {
    case 200:
      return jsonOf<PresentationJoin>(bytes);
    case 404:
      return ENDED;
    case 429:
      return TRIES;
    case 503:
      return {
        problem:
          messageIn(bytes) || translate('Live presentations are busy right now. Please try again soon.'),
      };
    case 403:
      return {
        problem: translate('Could not join from this address. Open the link exactly as it was sent.'),
      };
    default:
      throw new Error(`The answer was ${status}.`);
  }
}

function messageIn(bytes: ArrayBuffer): string {
  try {
    return translateSaid(jsonOf<{ error?: { message?: string } }>(bytes).error?.message ?? '');
  } catch {
    return '';
  }
}

async function openSlides(
  join: PresentationJoin,
  onProgress: (part: number) => void,
): Promise<GuestStep | Problem> {
  const { status, bytes } = await fetchWhole(join.fileUrl, { onProgress });
  if (status === 404) return ENDED;
  if (status !== 200) return { problem: translate('The slides could not be opened. Try again.') };
  const { openPdfPages } = await import('#web/files/public/pages/pdf.ts');
  try {
    // The renderer keeps what it gets, and a download needs them once more.
    const doc = await openPdfPages(bytes.slice(0));
    if (join.sibbo === 'live') playSibboNotice('presentation');
    return { step: 'follow', slides: { join, doc, bytes } };
  } catch {
    return {
      problem: translate(
        'This browser could not show the slides. Update it, or open the link in Chrome or Safari.',
      ),
    };
  }
}

/** Gets the renderer while people still type: it takes longer than all the rest. */
export async function fetchRenderer(): Promise<void> {
  try {
    const { preparePdfs } = await import('#web/files/public/pages/pdf.ts');
    preparePdfs();
  } catch {
    // It is asked for again when there are slides.
  }
}
