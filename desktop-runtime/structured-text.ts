/**
 * Writes what may pass between processes as text and reads it back. Both functions also run in pages, which get
 * their source: they use nothing from outside themselves.
 */

/** JSON, with a mark on what JSON does not know. Functions and the like cannot be sent. */
export function toText(value: unknown): string {
  // `JSON.stringify` drops a `content` that is undefined, so undefined travels as
  // `{"$type":"undefined"}`.
  const mark = (type: string, content?: unknown) => ({ $type: type, content });
  // Pages have no `Buffer`, so the array's own `toBase64` comes first where the engine has it.
  const bytes = (view: Uint8Array): string =>
    'toBase64' in view ? (view.toBase64 as () => string)() : Buffer.from(view).toString('base64');
  const write = (item: unknown): unknown => {
    if (item === undefined) return mark('undefined');
    if (typeof item === 'bigint') return mark('bigint', String(item));
    // JSON would turn NaN and the infinities into null; as text, `Number` reads them back.
    if (typeof item === 'number' && !Number.isFinite(item)) return mark('number', String(item));
    if (typeof item === 'function' || typeof item === 'symbol')
      throw new Error('An object could not be cloned.');
    if (typeof item !== 'object' || item === null) return item;
    if (Array.isArray(item)) return item.map(write);
    if (item instanceof Date) return mark('date', item.getTime());
    // Each entry is a pair, which `write` handles as an array, so keys may be objects as well as
    // values.
    if (item instanceof Map) return mark('map', [...item].map(write));
    if (item instanceof Set) return mark('set', [...item].map(write));
    if (item instanceof Error) return mark('error', [item.name, item.message]);
    if (item instanceof ArrayBuffer) return mark('buffer', bytes(new Uint8Array(item)));
    // A view may cover only part of its buffer, hence offset and length. Its kind isn't noted: a
    // `Float32Array` comes back as a `Uint8Array` of the same bytes.
    if (ArrayBuffer.isView(item)) {
      return mark('bytes', bytes(new Uint8Array(item.buffer, item.byteOffset, item.byteLength)));
    }
    // Only own enumerable members with text keys go along, so an instance of a class arrives as a
    // plain object.
    const record = Object.fromEntries(Object.entries(item).map(([name, member]) => [name, write(member)]));
    // Data with a `$type` of its own would be mistaken for a mark. It goes as pairs instead: `{
    // $type: 'date' }` becomes a `record` with the content `[['$type', 'date']]`.
    return '$type' in record ? mark('record', Object.entries(record)) : record;
  };
  return JSON.stringify(write(value));
}

export function fromText(text: string): unknown {
  // `atob` gives one character for each byte, with a code from 0 to 255.
  const bytes = (content: string) => Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0));
  const read = (item: unknown): unknown => {
    if (typeof item !== 'object' || item === null) return item;
    if (Array.isArray(item)) return item.map(read);
    if (!('$type' in item)) {
      return Object.fromEntries(Object.entries(item).map(([name, member]) => [name, read(member)]));
    }
    const { $type: type, content } = item as unknown as { $type: string; content: never };
    switch (type) {
      case 'undefined':
        return undefined;
      case 'bigint':
        return BigInt(content);
      case 'number':
        return Number(content);
      case 'date':
        return new Date(content);
      case 'map':
        return new Map(read(content) as [unknown, unknown][]);
      case 'set':
        return new Set(read(content) as unknown[]);
      // Only name and message were sent; the stack is that of this new error.
      case 'error':
        return Object.assign(new Error(content[1]), { name: content[0] });
      case 'buffer':
        // The array was made for exactly these bytes, so its buffer holds nothing else.
        return bytes(content).buffer;
      case 'bytes':
        return bytes(content);
      // A `record`: only the members go through `read`, since the rebuilt object would pass for a
      // mark again.
      default:
        return Object.fromEntries(
          (content as [string, unknown][]).map(([name, member]) => [name, read(member)]),
        );
    }
  };
  return read(JSON.parse(text));
}
