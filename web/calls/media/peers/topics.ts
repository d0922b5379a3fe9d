/** Bytes that travel between pages with the name of their topic in front. */

export function packTopic(topic: string, bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const name = new TextEncoder().encode(topic);
  const packed = new Uint8Array(1 + name.length + bytes.length);
  packed[0] = name.length;
  packed.set(name, 1);
  packed.set(bytes, 1 + name.length);
  return packed;
}

export function readTopic(packed: Uint8Array): { topic: string; bytes: Uint8Array } | null {
  const length = packed[0];
  if (length === undefined || packed.length < 1 + length) return null;
  return {
    topic: new TextDecoder().decode(packed.subarray(1, 1 + length)),
    bytes: packed.subarray(1 + length),
  };
}
