/** The pictures of an e-mail: those that came with it show at once, those on the internet when the person asks. */
import type { FileInfo } from '#shared/records/files.ts';
import { PICTURE_MARKS } from '#shared/vocabulary/mail-html.ts';
import { fileUrl } from '#web/files/public/file-addresses.ts';
import { nativeHost } from '#web/foundation/host.ts';

export type MailFile = Pick<FileInfo, 'id' | 'viewable' | 'scan'> & {
  /** Where it is, when it is no stored file. */
  address?: string;
};

const HIDDEN = 'is-hidden';

/** A picture on the internet, also one behind an element. */
export const remotePicture = [PICTURE_MARKS.remote, PICTURE_MARKS.remoteBackground]
  .flatMap((mark) => [`[${mark}^="http://" i]`, `[${mark}^="https://" i]`])
  .join();

/** Each answer resolves once a picture that came with the e-mail is there, or will not come. */
export function placePictures(
  mail: ParentNode,
  styles: CSSStyleSheet,
  files: readonly MailFile[],
  showRemote: boolean,
): Promise<void>[] {
  const own: Promise<void>[] = [];
  for (const picture of mail.querySelectorAll('img')) {
    picture.referrerPolicy = 'no-referrer';
    // Without this text, screen readers would read out the address.
    if (!picture.hasAttribute('alt')) picture.alt = '';
    const fileId = picture.getAttribute(PICTURE_MARKS.file);
    const address = remoteAddress(picture, PICTURE_MARKS.remote);
    if (fileId !== null) {
      const file = files.find(({ id }) => id === fileId);
      own.push(showFile(picture, file));
    } else if (address) {
      if (showRemote) picture.src = address;
      else picture.classList.add(HIDDEN);
    }
  }
  if (showRemote) {
    for (const element of mail.querySelectorAll(`[${PICTURE_MARKS.remoteBackground}]`)) {
      const address = remoteAddress(element, PICTURE_MARKS.remoteBackground);
      if (address) showBehind(element, address, styles);
    }
  }
  return own;
}

/** Only what such a style sheet asks for goes without telling from which page: a style of the element's own would. */
function showBehind(element: Element, address: string, styles: CSSStyleSheet): void {
  const place = styles.cssRules.length;
  element.classList.add(`halvo-picture-${place}`);
  const picture = `url(${JSON.stringify(URL.parse(address)?.href ?? '')})`;
  styles.insertRule(`.halvo-picture-${place} { background-image: ${picture} !important }`, place);
}

function remoteAddress(element: Element, mark: string): string | undefined {
  const address = element.getAttribute(mark) ?? '';
  return /^https?:\/\//i.test(address) ? address : undefined;
}

async function showFile(picture: HTMLImageElement, file: MailFile | undefined): Promise<void> {
  const hide = () => picture.classList.add(HIDDEN);
  if (!file?.viewable || file.scan === 'pending') {
    hide();
    return;
  }
  const address = file.address ?? fileUrl(file, true);
  try {
    picture.src = nativeHost ? await nativeHost.localUrl(address) : address;
    await new Promise<void>((resolve) => {
      for (const end of ['load', 'error']) picture.addEventListener(end, () => resolve(), { once: true });
    });
  } catch {
    hide();
  }
}
