/*
 * Opens the naming dialog for attachments that are ready. A click puts the files and the context
 * of that moment into `named`, which both opens the dialog and feeds it; closing sets it back to
 * null.
 */
import { useState } from 'react';
import { fileKind, isAiReadableKind } from '#shared/vocabulary/files.ts';
import text from '#web/foundation/look/text.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useQimoStatus } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';
import type { Uploads } from '../public/sending/uploads.ts';
import type { NamingContext } from '../queries.ts';
import type { NamedItem } from './file-names-dialog.tsx';

const FileNamesDialog = onDemand(async () => (await import('./file-names-dialog.tsx')).FileNamesDialog);

/**
 * Further files are left out without a word: of 30 that are ready, the first 25 reach the dialog.
 */
const MOST_FILES = 25;

type NameWithQimoButtonProps = { uploads: Uploads; context: () => NamingContext };

/** Offers better names for what is attached, where Halvo Qimo can look at any of it. */
export function NameWithQimoButton({ uploads, context }: NameWithQimoButtonProps) {
  const qimo = useQimoStatus().data;
  // Holds one array for as long as the dialog is open. A list filtered anew on each render would
  // make the dialog draw and ask again.
  const [named, setNamed] = useState<{ items: readonly NamedItem[]; context: NamingContext } | null>(null);
  const ready = uploads.items.filter(
    (item): item is NamedItem => item.state === 'ready' && item.kind === 'file' && item.file !== undefined,
  );
  // One readable file is enough for the offer.
  const isOffered =
    qimo?.available && qimo.enabled && ready.some(({ file }) => isAiReadableKind(fileKind(file)));
  return (
    <>
      {isOffered && (
        <button
          type="button"
          className={text.link}
          onClick={() => setNamed({ items: ready.slice(0, MOST_FILES), context: context() })}
        >
          {translate('Name with Halvo Qimo')}
        </button>
      )}
      {named && <FileNamesDialog {...named} uploads={uploads} onClose={() => setNamed(null)} />}
    </>
  );
}
