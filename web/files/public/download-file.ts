/** Long enough for the browser to have begun. */
const RELEASE_MS = 60_000;

/** Saves what the page itself made, as a press on a download link would. */
export function downloadFile(file: Blob, name: string): void {
  const address = URL.createObjectURL(file);
  pressDownload(address, name);
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
}

/** The same for what lies at an address of ours. */
export function pressDownload(address: string, name: string): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  // A dialog over the page makes everything outside of it unreachable.
  (document.querySelector('dialog[open]') ?? document.body).append(link);
  link.click();
  link.remove();
}
