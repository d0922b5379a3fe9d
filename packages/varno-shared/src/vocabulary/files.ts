import { type Word, wordKey } from '../words.ts';

/** What files are called and which endings their names have; the first ending is the one a name is given. */
const KINDS = {
  pdf: { label: wordKey('PDF'), extensions: ['pdf'] },
  png: { label: wordKey('PNG image'), extensions: ['png'] },
  jpeg: { label: wordKey('JPEG image'), extensions: ['jpg', 'jpeg', 'jpe'] },
  gif: { label: wordKey('GIF image'), extensions: ['gif'] },
  webp: { label: wordKey('WebP image'), extensions: ['webp'] },
  heic: { label: wordKey('HEIC photo'), extensions: ['heic', 'heif'] },
  tiff: { label: wordKey('TIFF image'), extensions: ['tif', 'tiff'] },
  docx: { label: wordKey('Word document'), extensions: ['docx'] },
  xlsx: { label: wordKey('Excel workbook'), extensions: ['xlsx'] },
  pptx: { label: wordKey('PowerPoint'), extensions: ['pptx'] },
  ppt: { label: wordKey('PowerPoint 97–2003'), extensions: ['ppt'] },
  odp: { label: wordKey('OpenDocument presentation'), extensions: ['odp'] },
  odt: { label: wordKey('OpenDocument text'), extensions: ['odt'] },
  ods: { label: wordKey('OpenDocument spreadsheet'), extensions: ['ods'] },
  doc: { label: wordKey('Word 97–2003'), extensions: ['doc'] },
  xls: { label: wordKey('Excel 97–2003'), extensions: ['xls'] },
  txt: { label: wordKey('Text'), extensions: ['txt'] },
  csv: { label: wordKey('CSV'), extensions: ['csv'] },
  mp3: { label: wordKey('MP3 audio'), extensions: ['mp3'] },
  m4a: { label: wordKey('M4A audio'), extensions: ['m4a'] },
  ogg: { label: wordKey('Ogg audio'), extensions: ['ogg', 'oga'] },
  mp4: { label: wordKey('MP4 video'), extensions: ['mp4', 'm4v', '3gp', '3g2'] },
  mov: { label: wordKey('QuickTime video'), extensions: ['mov'] },
  mkv: { label: wordKey('Matroska video'), extensions: ['mkv'] },
  webm: { label: wordKey('WebM video'), extensions: ['webm'] },
  avi: { label: wordKey('AVI video'), extensions: ['avi'] },
  wmv: { label: wordKey('Windows Media video'), extensions: ['wmv', 'asf'] },
  flv: { label: wordKey('Flash video'), extensions: ['flv'] },
  mpeg: { label: wordKey('MPEG video'), extensions: ['mpg', 'mpeg', 'ts', 'm2ts', 'mts'] },
  file: { label: wordKey('File'), extensions: [] },
} satisfies Record<string, { label: Word; extensions: string[] }>;

export type FileKind = keyof typeof KINDS;

const FILE_KINDS = Object.keys(KINDS) as FileKind[];

export const KIND_LABELS = Object.fromEntries(FILE_KINDS.map((kind) => [kind, KINDS[kind].label])) as Record<
  FileKind,
  Word
>;

const kindByExtension = new Map<string, FileKind>(
  FILE_KINDS.flatMap((kind) => KINDS[kind].extensions.map((extension) => [extension, kind] as const)),
);

export const KNOWN_EXTENSIONS: ReadonlySet<string> = new Set(kindByExtension.keys());

export const PICTURE_KINDS: readonly FileKind[] = ['png', 'jpeg', 'gif', 'webp', 'heic', 'tiff'];
export const AUDIO_KINDS: readonly FileKind[] = ['mp3', 'm4a', 'ogg'];

/** Videos that few players know: the server makes a copy to play. */
export const CONVERTED_VIDEO_KINDS: readonly FileKind[] = ['mkv', 'webm', 'avi', 'wmv', 'flv', 'mpeg'];
export const VIDEO_KINDS: readonly FileKind[] = ['mp4', 'mov', ...CONVERTED_VIDEO_KINDS];

/** Documents that the server makes a PDF of before they are shown or presented. */
export const convertedKinds: readonly FileKind[] = [
  'pptx',
  'ppt',
  'odp',
  'docx',
  'doc',
  'xlsx',
  'xls',
  'csv',
];
export const presentableKinds: readonly FileKind[] = [...convertedKinds, 'pdf'];

/** Pictures that are written anew as JPEG before the AI looks at them. */
export const AI_JPEG_KINDS: readonly FileKind[] = ['jpeg', 'heic'];
/** What the AI reads from the stored file. */
export const AI_FILE_KINDS: readonly FileKind[] = ['png', 'gif', 'webp', 'tiff', 'pdf'];

const crmKinds = new Set<FileKind>([
  ...PICTURE_KINDS,
  'pdf',
  'docx',
  'xlsx',
  'pptx',
  'doc',
  'xls',
  'txt',
  'csv',
]);

const MiB = 1024 * 1024;

export const MAX_FILE_BYTES = 100 * MiB;
/** Files above this go as a temporary link, or not at all. */
export const MAX_VIDEO_BYTES = 100 * MiB;
export const UPLOAD_PIECE_BYTES = 4 * MiB;
/** Files from this size on, and all videos, are sent in pieces. */
export const ARRIVING_MIN_BYTES = 8 * MiB;
export const MAX_LINK_BYTES = 200 * MiB;
/** How long a temporary link can live. */
export const LINK_MINUTES_CHOICES = [30, 120, 720, 1440, 2880] as const;
export const DEFAULT_LINK_MINUTES = 1440;
/** The largest e-mail of a mailbox that does not tell its own limit. */
export const DEFAULT_EMAIL_BYTES = 20 * MiB;
/** Of files, in an e-mail of that size: there, four characters stand for three bytes, with a break after each line. */
export const bytesThatFit = (emailBytes: number | null = null): number =>
  Math.floor(((emailBytes ?? DEFAULT_EMAIL_BYTES) / 78) * 57);
/** All files of one e-mail together. */
export const MAX_EMAIL_FILES_BYTES = 200 * MiB;
/** Base64 characters of one picture for the AI. */
export const AI_PICTURE_BUDGET = 400_000;

export const FILE_NAME_MAX = 200;

/** What one message, reply or request carries. */
export const MAX_MESSAGE_FILES = 50;
export const MAX_MESSAGE_LINKS = 5;

const extensionAtEnd = /\.([a-z\d]{1,5})$/i;

const extensionOf = (name: string) => extensionAtEnd.exec(name)?.[1]?.toLowerCase();

export function kindFromName(name: string): FileKind {
  return kindByExtension.get(extensionOf(name) ?? '') ?? 'file';
}

/** The name to save a file under, with an ending that opens it in the right program. */
export function downloadName(name: string, kind: FileKind): string {
  const extensions: readonly string[] = KINDS[kind].extensions;
  const [usual] = extensions;
  if (!usual || extensions.includes(extensionOf(name) ?? '')) return name;
  return `${name.replace(/\.+$/, '') || 'file'}.${usual}`;
}

/** A name's ending keeps its dot; a name that is nothing but an ending has none. */
export function splitFileName(name: string): { stem: string; ext: string } {
  const at = name.search(extensionAtEnd);
  return at > 0 ? { stem: name.slice(0, at), ext: name.slice(at) } : { stem: name, ext: '' };
}

export type FileKindGroup = 'picture' | 'video' | 'audio' | 'pdf' | 'sheet' | 'slides' | 'text' | 'file';

const kindGroups: readonly [FileKindGroup, readonly FileKind[]][] = [
  ['picture', PICTURE_KINDS],
  ['video', VIDEO_KINDS],
  ['audio', AUDIO_KINDS],
  ['pdf', ['pdf']],
  ['sheet', ['xlsx', 'xls', 'ods', 'csv']],
  ['slides', ['pptx', 'ppt', 'odp']],
  ['text', ['docx', 'doc', 'odt', 'txt']],
];

export function kindGroup(kind: FileKind): FileKindGroup {
  return kindGroups.find(([, kinds]) => kinds.includes(kind))?.[0] ?? 'file';
}

type KindOfFile = { kind: FileKind; container?: FileKind | undefined };

/** What the file was when it came: the server may have converted it since. */
export function fileKind(file: KindOfFile): FileKind {
  return file.container ?? file.kind;
}

export function videoContainerLabel(file: KindOfFile): string | null {
  const kind = fileKind(file);
  return CONVERTED_VIDEO_KINDS.includes(kind) ? kind.toUpperCase() : null;
}

export function isAiReadableKind(kind: FileKind): boolean {
  return AI_JPEG_KINDS.includes(kind) || AI_FILE_KINDS.includes(kind);
}

export function isCrmFilable(file: { kind: FileKind }): boolean {
  return crmKinds.has(file.kind);
}

type FileToFile = { id: string; kind: FileKind; scan: string; crm?: unknown; arriving?: unknown };

/** The ids of the files that can be put into the CRM now, and of those that are there. */
export function splitForCrmFiling(files: readonly FileToFile[]): { toFile: string[]; already: string[] } {
  const already = files.filter((file) => file.crm);
  const toFile = files.filter(
    (file) => !file.crm && isCrmFilable(file) && file.scan !== 'pending' && !file.arriving,
  );
  return { toFile: toFile.map(({ id }) => id), already: already.map(({ id }) => id) };
}
