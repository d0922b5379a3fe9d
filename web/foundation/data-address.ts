/** The bytes as a `data:` address. */
export function dataAddress(bytes: Blob): Promise<string> {
  const reader = new FileReader();
  return new Promise((resolve, reject) => {
    // After `readAsDataURL` the result is a string; the type also allows for an `ArrayBuffer`.
    reader.addEventListener('load', () => resolve(reader.result as string));
    reader.addEventListener('error', () => reject(reader.error));
    reader.readAsDataURL(bytes);
  });
}
