const QUIET_MS = 30_000;

type HeardRequest = RequestInit & {
  quietMs?: number;
  /** Hears how much of it is there, from 0 to 1, where the server tells its size. */
  onProgress?: (part: number) => void;
};

/**
 * Files that are shown to several people, and what people without an account fetch. A large file may take its time, as long
 * as something of it comes. `quietMs`: so long nothing at all may come. A line can be dead, and the browser would wait for ever.
 */
export async function fetchWhole(
  address: string,
  request?: HeardRequest,
): Promise<{ status: number; headers: Headers; bytes: ArrayBuffer }> {
  const { status, headers, content } = await fetchHeard(address, { cache: 'no-store', ...request });
  return { status, headers, bytes: await content.arrayBuffer() };
}

/** The same for whoever takes the content as it comes, or not into memory. It fails in the middle when nothing comes any more. */
export async function fetchHeard(
  address: string,
  { signal, quietMs = QUIET_MS, onProgress, ...request }: HeardRequest = {},
): Promise<{ status: number; headers: Headers; content: Response }> {
  const lost = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const hear = () => {
    clearTimeout(timer);
    timer = setTimeout(() => lost.abort(new TypeError('Nothing comes any more.')), quietMs);
  };
  const leave = () => lost.abort(signal?.reason);
  const end = () => {
    clearTimeout(timer);
    signal?.removeEventListener('abort', leave);
  };
  hear();
  if (signal?.aborted) leave();
  // Guests come with older browsers, which cannot join two signals.
  signal?.addEventListener('abort', leave);
  lost.signal.addEventListener('abort', end);
  const { status, headers, body } = await fetch(address, { ...request, signal: lost.signal });
  const size = Number(headers.get('content-length'));
  let there = 0;
  const heard = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform: (bytes, rest) => {
      hear();
      there += bytes.length;
      // Of packed content only the packed size is known.
      if (size > 0) onProgress?.(Math.min(1, there / size));
      rest.enqueue(bytes);
    },
    flush: end,
  });
  return { status, headers, content: new Response(body?.pipeThrough(heard), { headers }) };
}

export const jsonOf = <Value>(bytes: ArrayBuffer): Value =>
  JSON.parse(new TextDecoder().decode(bytes)) as Value;
