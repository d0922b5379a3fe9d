import type { Language } from '../languages.ts';
import type { FileKind } from '../vocabulary/files.ts';

/** A stored file as messages, replies that wait and uploads carry it. */
export type FileInfo = {
  id: string;
  name: string;
  size: number;
  kind: FileKind;
  /** What is inside, when the name says something else. */
  container?: FileKind;
  /** `pending`: still being checked for viruses; `not_scanned`: this server checks none; anything else was checked. */
  scan: string;
  /** The server holds a picture of it to show. */
  viewable: boolean;
  /** Of a scan that has several. */
  pages?: number;
  playable?: 'audio' | 'video';
  /** How far the server is with a video. */
  play?: {
    status: 'pending' | 'ready' | 'failed';
    /** There is a copy that every browser plays. */
    converted: boolean;
    poster: boolean;
    durationMs?: number;
  };
  /** While it still comes in pieces. */
  arriving?: { state: 'arriving' | 'checking' | 'failed' | 'ready'; received: number };
  /** The copy in the CRM. */
  crm?: { url: string };
  /** The language of a voice note. */
  spoken?: Language;
};

/** GET /files/{id}/play: `available`: the server will play it at all. */
export type PlayInfo = { available: boolean; play?: FileInfo['play'] };

/** POST /presentations/prepare: how far the server is with the PDF of a document. */
export type PdfCopy = {
  status: 'pending' | 'ready';
  /** What the speaker wrote for each slide. */
  notes?: readonly string[];
};

/** A temporary link, under which anybody can download one large file until it expires. */
export type TempLink = {
  id: string;
  name: string;
  size: number;
  state: 'arriving' | 'ready' | 'failed' | 'expired';
  /** Bytes, while it still comes in pieces. */
  received: number;
  /** Its page. The file itself is at this address followed by `/download`. */
  url: string;
  /** Null until the file is there. */
  expiresAt: string | null;
  downloads: number;
  maxDownloads: number;
  /** The reader may delete it. */
  canDelete: boolean;
};

/** GET /api/link/{key}: what anybody who has the link is told. */
export type PublicLink = Omit<TempLink, 'id' | 'canDelete'>;

/** How much of an upload in pieces the server holds. */
type Arrived = { /** Also the number of the next one. */ pieces: number; received: number };

/** POST /file-arrivals and GET /file-arrivals/{id} */
export type FileArrival = Arrived & { file: FileInfo };

/** POST /temp-links and GET /temp-links/{id} */
export type LinkArrival = Arrived & { link: TempLink };

/** POST /files/name-suggestions. The names have their endings. `sample`: made up without an AI engine. */
export type NameSuggestions = { suggestions: { fileId: string; name: string }[]; sample: boolean };

/** GET /storage: what the organization's files take; without a limit there is nothing to warn of. */
export type StorageUsage = { limitBytes: number | null; usedBytes: number; percent: number };

/** POST /files/{id}/link: an address for players that bring no token along. */
export type PlayLink = { url: string; expiresAt: string };
