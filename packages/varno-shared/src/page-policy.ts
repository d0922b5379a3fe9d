/**
 * GET /api/page-sources: where pages may find GIFs and the media of calls besides their own server, as origins, and whose
 * pages they may hold in a frame.
 */
export type PageSources = { connect: string[]; pictures: string[]; frames: string[]; media?: string[] };

/** What pages may load, for all who serve them. `holders`: origins whose pages may hold them in a frame. */
export const pagePolicy = (
  { connect, pictures, frames, media = [] }: PageSources,
  holders: readonly string[] = [],
): string =>
  [
    "default-src 'self'",
    // What decodes the pictures of scanned pages. It allows no script that comes as a text.
    "script-src 'self' 'wasm-unsafe-eval'",
    ["connect-src 'self'", ...connect],
    ["img-src 'self' data: blob: https:", ...pictures],
    ["frame-src 'self'", ...frames],
    ["media-src 'self' blob:", ...media],
    "style-src 'self' 'unsafe-inline'",
    "object-src 'none'",
    "base-uri 'none'",
    ["frame-ancestors 'self'", ...holders],
  ]
    .map((rule) => [rule].flat().join(' '))
    .join('; ');

/** Only the origins among them: anything else could change what the policy says. */
export const originsAmong = (addresses: readonly unknown[]): string[] =>
  addresses.flatMap((address) => {
    const url = typeof address === 'string' ? URL.parse(address) : null;
    return url && /^(?:https?|wss?):$/.test(url.protocol) ? url.origin : [];
  });
