/**
 * Types what `heic-worker.ts` uses: a photo's size is there before `decode` gives its pixels.
 */
declare module 'heic-decode' {
  type Pixels = { width: number; height: number; data: Uint8ClampedArray<ArrayBuffer> };
  type Photo = { width: number; height: number; decode: () => Promise<Pixels> };
  const decode: { all: (file: { buffer: Uint8Array }) => Promise<Photo[]> };
  export default decode;
}
