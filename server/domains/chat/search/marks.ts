/** What the index of messages knows of each besides its words. */
import { mark } from '#server/core/word-parts.ts';

/** In the name of a file. */
export const filePart = (part: string): string => mark(2) + part;

/** What is no word: where the message stands, and who wrote it. */
export const placePart = (conversationId: string): string => mark(0) + conversationId.replaceAll('-', '');
export const organizationPart = (organizationId: string): string =>
  mark(5) + organizationId.replaceAll('-', '');
export const authorPart = (membershipId: string): string => mark(1) + membershipId.replaceAll('-', '');
/** In a direct or group conversation, which only its own people read. */
export const BETWEEN_PEOPLE = mark(6);
export const WITH_FILES = mark(3);
export const WITH_LINKS = mark(4);
/** With a file that a call can present. */
export const WITH_PRESENTABLE = mark(7);
