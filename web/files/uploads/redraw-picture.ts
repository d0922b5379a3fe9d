/** The size of something so wide and high when no side may be longer than `most`. It never grows. */
export function fitWithin(width: number, height: number, most = 96): { width: number; height: number } {
  const scale = Math.min(1, most / Math.max(width, height, 1));
  const side = (length: number) => Math.max(1, Math.round(length * scale));
  return { width: side(width), height: side(height) };
}

/** A picture as JPEG, upright and with sides of at most so many pixels. Nothing where the browser cannot do that. */
export async function redrawPicture(
  picture: Blob,
  { most, quality }: { most: number; quality: number },
): Promise<Blob | undefined> {
  if (typeof OffscreenCanvas === 'undefined') return undefined;
  try {
    const decoded = await createImageBitmap(picture, { imageOrientation: 'from-image' });
    const { width, height } = fitWithin(decoded.width, decoded.height, most);
    const canvas = new OffscreenCanvas(width, height);
    const pen = canvas.getContext('2d');
    if (!pen) return undefined;
    // What is see-through would become black.
    pen.fillStyle = 'white';
    pen.fillRect(0, 0, width, height);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(decoded, 0, 0, width, height);
    decoded.close();
    return await canvas.convertToBlob({ type: 'image/jpeg', quality });
  } catch {
    return undefined;
  }
}
