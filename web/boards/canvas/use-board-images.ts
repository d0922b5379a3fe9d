import { useEffect, useMemo, useState } from 'react';
import type { BoardItem } from '#shared/records/boards.ts';
import { boardAddress } from '../board-client.ts';

/** Beyond those that are in use. */
const IMAGE_CACHE_SIZE = 40;

/** The decoded pictures of a board, by the ids of their files. There is a new map whenever another one has come. */
export function useBoardImages(
  items: readonly BoardItem[],
  boardKey: string,
): ReadonlyMap<string, ImageBitmap> {
  const [images, setImages] = useState<ReadonlyMap<string, ImageBitmap>>(new Map());
  const wanted = useMemo(
    () => [...new Set(items.flatMap((item) => (item.kind === 'image' ? [item.data.fileId] : [])))].join(),
    [items],
  );
  const cache = useMemo(() => createImageCache(boardKey, setImages), [boardKey]);
  useEffect(() => cache.want(wanted ? wanted.split(',') : []), [cache, wanted]);
  useEffect(() => cache.empty, [cache]);
  return images;
}

function createImageCache(boardKey: string, onChange: (images: ReadonlyMap<string, ImageBitmap>) => void) {
  /** The least recently used first. */
  let images = new Map<string, ImageBitmap>();
  /** Also those that could not be had: they are not asked for again. */
  const asked = new Set<string>();
  let wanted: readonly string[] = [];
  let isOver = false;

  const take = (fileId: string, image: ImageBitmap) => {
    if (isOver || !wanted.includes(fileId)) {
      image.close();
      asked.delete(fileId);
      return;
    }
    images = new Map(images).set(fileId, image);
    for (const [id, old] of images) {
      if (images.size <= IMAGE_CACHE_SIZE) break;
      if (wanted.includes(id)) continue;
      old.close();
      images.delete(id);
      asked.delete(id);
    }
    onChange(images);
  };

  const load = async (fileId: string) => {
    asked.add(fileId);
    try {
      const address = boardAddress(boardKey, `/files/${encodeURIComponent(fileId)}?view=1`);
      const response = await fetch(address, { credentials: 'omit' });
      if (response.ok) take(fileId, await createImageBitmap(await response.blob()));
    } catch {
      // The connection may be back by the next time.
      asked.delete(fileId);
    }
  };

  return {
    want: (fileIds: readonly string[]) => {
      isOver = false;
      wanted = fileIds;
      for (const id of fileIds) {
        const known = images.get(id);
        if (known) {
          images.delete(id);
          images.set(id, known);
        } else if (!asked.has(id)) void load(id);
      }
    },
    empty: () => {
      isOver = true;
      for (const image of images.values()) image.close();
      images = new Map();
      asked.clear();
    },
  };
}
