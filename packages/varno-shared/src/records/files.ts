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
