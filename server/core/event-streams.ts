/**
 * Answers that stay open and tell a page what happens, as server-sent events. All of them end with their session, and
 * none lets anything pile up for a page that stopped reading.
 */

export type EventStream = {
  /** Whole events, each with its empty line. */
  send: (text: string) => void;
  /** Whether something that was sent still waits for the page to read it. */
  isBehind: () => boolean;
  end: (failure?: Error) => void;
};

type Open = EventStream & { sessionId: string | null; wasBehind: boolean };

const KEEP_ALIVE_MS = 20_000;
export const BEAT = 'event: beat\ndata: \n\n';
export const RESET_EVENT = 'event: reset\ndata: \n\n';

/** How far a page has heard. Its browser tells that when it comes back by itself, and the page when it opens another stream. */
export const heardBefore = (request: Request): string | null =>
  request.headers.get('last-event-id') ?? new URL(request.url).searchParams.get('after');

const encoder = new TextEncoder();
const streams = new Set<Open>();

/** `whileOpen` runs once the page listens; what it returns runs when the stream has ended, however that came. */
export function eventStream(
  sessionId: string | null,
  whileOpen: (stream: EventStream) => () => void,
): Response {
  let hasEnded: () => void;
  let stream: Open;
  const forget = () => {
    if (streams.delete(stream)) hasEnded();
  };
  const body = new ReadableStream<Uint8Array>(
    {
      start(controller) {
        stream = {
          sessionId,
          send: (text) => controller.enqueue(encoder.encode(text)),
          isBehind: () => (controller.desiredSize ?? 0) < 0,
          wasBehind: false,
          end: (failure) => {
            if (failure) controller.error(failure);
            else controller.close();
            forget();
          },
        };
        hasEnded = whileOpen(stream);
        streams.add(stream);
      },
      cancel: forget,
    },
    { highWaterMark: 0 },
  );
  const headers = {
    'content-type': 'text/event-stream',
    'cache-control': 'no-store',
    'x-accel-buffering': 'no',
  };
  return new Response(body, { headers });
}

/** Ends the streams of a session that is over; their pages ask again and learn that they are signed out. */
export function closeStreamsOf(sessionId: string): void {
  for (const stream of streams) if (stream.sessionId === sessionId) stream.end();
}

/**
 * Sends the beats that keep proxies from ending quiet streams and tell pages that theirs is alive, and cuts off pages that read nothing between two
 * of them, so that nothing piles up for them here. Returns what stops all this and ends every stream.
 */
export function startKeepAlive(): () => void {
  const timer = setInterval(() => {
    for (const stream of streams) {
      const isBehind = stream.isBehind();
      if (isBehind && stream.wasBehind) stream.end(new Error('A page stopped reading its live events.'));
      else stream.send(BEAT);
      stream.wasBehind = isBehind;
    }
  }, KEEP_ALIVE_MS);
  return () => {
    clearInterval(timer);
    for (const stream of streams) stream.end();
  };
}
