/** Tests that say how a stored file is shown. */
import type { FileInfo } from '#shared/records/files.ts';
import {
  CONVERTED_VIDEO_KINDS,
  convertedKinds,
  fileKind,
  PICTURE_KINDS,
  VIDEO_KINDS,
} from '#shared/vocabulary/files.ts';

type Test = (file: FileInfo) => boolean;

/** A picture or video that is still on its way. */
export const isSendingMedia: Test = (file) =>
  file.arriving !== undefined && [...PICTURE_KINDS, ...VIDEO_KINDS].includes(fileKind(file));

/** It is there, and checked. */
const isOpenable: Test = ({ scan, arriving }) => scan !== 'pending' && !arriving;

export const isMediaFile: Test = (file) => isOpenable(file) && (file.viewable || file.playable === 'video');

/** A document that the server makes a PDF of. */
export const isVavadoDocument: Test = ({ kind }) => convertedKinds.includes(kind);

/** Guests may not ask for the PDF that the server makes. */
export const isPreviewableDocument = (file: FileInfo, isGuest: boolean): boolean =>
  isOpenable(file) && (file.kind === 'pdf' || (isVavadoDocument(file) && !isGuest));

/** A picture of several pages, such as a fax. */
export const isScan: Test = ({ pages = 1 }) => pages > 1;

/** Shown as pages. */
export const isDocumentSlide: Test = (file) => file.kind === 'pdf' || isVavadoDocument(file) || isScan(file);

export const isPictureSlide: Test = (file) => !isDocumentSlide(file) && file.playable !== 'video';

export const isConvertedVideo: Test = (file) => CONVERTED_VIDEO_KINDS.includes(fileKind(file));

/** Whether the file viewer can show it. */
export const isViewerFile = (file: FileInfo, isGuest: boolean): boolean =>
  isMediaFile(file) || isPreviewableDocument(file, isGuest);

/** Whether the system's share sheet takes files. Some browsers know only when they are asked with one. */
export function canShareFiles(): boolean {
  try {
    return navigator.canShare({ files: [new File([], 'a.png', { type: 'image/png' })] });
  } catch {
    return false;
  }
}
