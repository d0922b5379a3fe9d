/** What pages may load, for all who serve them. */
export const PAGE_POLICY: readonly string[] = [
  "default-src 'self'",
  // What decodes the pictures of scanned pages. It allows no script that comes as a text.
  "script-src 'self' 'wasm-unsafe-eval'",
  "img-src 'self' data: blob: https:",
  "media-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
  "object-src 'none'",
  "base-uri 'none'",
];
