/**
 * Pictures for icons and thumbnails: what they were made of and the size they are shown at. Nothing here draws
 * them, so a resized picture keeps all its points.
 */
import { readFileSync } from 'node:fs';

type Content = { png: Buffer } | { bitmap: Buffer };

export class NativeImage {
  readonly #content: Content;
  readonly #size: Electron.Size;

  constructor(content: Content, size: Electron.Size) {
    this.#content = content;
    this.#size = size;
  }

  isEmpty = () => this.#size.width === 0;
  getSize = () => ({ ...this.#size });
  getAspectRatio = () => this.#size.width / this.#size.height;
  resize({ width, height }: Electron.ResizeOptions): NativeImage {
    const ratio = this.getAspectRatio();
    return new NativeImage(this.#content, {
      width: width ?? Math.round((height ?? this.#size.height) * ratio),
      height: height ?? Math.round((width ?? this.#size.width) / ratio),
    });
  }
  toPNG(): Buffer {
    if ('png' in this.#content) return this.#content.png;
    throw new Error('This runtime does not encode pictures.');
  }
  toDataURL = () => `data:image/png;base64,${this.isEmpty() ? '' : this.toPNG().toString('base64')}`;
}

const createEmpty = () => new NativeImage({ bitmap: Buffer.alloc(0) }, { width: 0, height: 0 });

/** A PNG file begins with its size; anything else gives an empty picture, like a missing file. */
function createFromBuffer(png: Buffer): NativeImage {
  const isPng = png.length > 24 && png.toString('latin1', 1, 4) === 'PNG';
  return isPng
    ? new NativeImage({ png }, { width: png.readUInt32BE(16), height: png.readUInt32BE(20) })
    : createEmpty();
}

export const nativeImage = {
  createEmpty,
  createFromBuffer,
  createFromPath(path: string): NativeImage {
    try {
      return createFromBuffer(readFileSync(path));
    } catch {
      return createEmpty();
    }
  },
  createFromBitmap: (bitmap: Buffer, { width, height }: Electron.CreateFromBitmapOptions) =>
    new NativeImage({ bitmap }, { width, height }),
};
