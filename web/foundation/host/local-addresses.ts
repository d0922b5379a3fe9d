/** The phone app's pages cannot load from the server by themselves: they ask the app for an address of their own. */
import { useEffect, useState } from 'react';
import { nativeHost } from '#web/foundation/host.ts';
import { createStore, useStore } from '#web/foundation/store.ts';

/** The answers so far, so that a screen shown again has its pictures at once. */
const known = createStore<ReadonlyMap<string, string>>(new Map());

/** Nothing until the address is known. */
export function useLocalFileUrl(address: string | undefined): string | undefined {
  const local = useStore(known).get(address ?? '');
  useEffect(() => {
    if (!nativeHost || !address || known.get().has(address)) return;
    nativeHost.localUrl(address).then(
      (found) => known.set((all) => new Map(all).set(address, found)),
      // The place stays empty, and is filled when it is shown again.
      () => {},
    );
  }, [address]);
  return nativeHost ? local : address;
}

/** For sounds and videos, whose addresses are good for a while only. */
export function useMediaUrl(address: string | undefined): string | undefined {
  const [local, setLocal] = useState<{ of: string; url: string }>();
  useEffect(() => {
    if (!nativeHost || !address) return undefined;
    let isWanted = true;
    const find = nativeHost.mediaUrl ?? nativeHost.localUrl;
    find(address).then(
      (url) => isWanted && setLocal({ of: address, url }),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [address]);
  if (!nativeHost) return address;
  return local?.of === address ? local?.url : undefined;
}
