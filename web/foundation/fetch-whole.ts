const QUIET_MS = 30_000;

/**
 * Files that are shown to several people, and what people without an account fetch. A large file may take its time, as long
 * as something of it comes. `quietMs`: so long nothing at all may come. A line can be dead, and the browser would wait for ever.
 */
export async function fetchWhole(
  address: string,
  { signal, quietMs = QUIET_MS, ...request }: RequestInit & { quietMs?: number } = {},
): Promise<{ status: number; headers: Headers; bytes: ArrayBuffer }> {
  const lost = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => lost.abort();
  const hear = () => {
    clearTimeout(timer);
    timer = setTimeout(end, quietMs);
  };
  hear();
  if (signal?.aborted) end();
  signal?.addEventListener('abort', end);
  try {
    const response = await fetch(address, { cache: 'no-store', ...request, signal: lost.signal });
    const { status, headers, body } = response;
    const heard = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      transform: (bytes, rest) => {
        hear();
        rest.enqueue(bytes);
      },
    });
    return { status, headers, bytes: await new Response(body?.pipeThrough(heard)).arrayBuffer() };
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', end);
  }
}

export const jsonOf = <Value>(bytes: ArrayBuffer): Value =>
  JSON.parse(new TextDecoder().decode(bytes)) as Value;
