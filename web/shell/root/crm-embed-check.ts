import { useEffect, useState } from 'react';
import {
  allowedEmbedOrigin,
  crmEmbed,
  crmHostFeatures,
  embedQuery,
  embedRequested,
  postToCrmHost,
  startCrmEmbed,
} from '#web/foundation/host/crm-embed.ts';
import type { SignedIn } from './signed-in.ts';

/** Clears up whether the CRM holds this page, and tells it who is signed in. False until that is known. */
export function useCrmEmbed(state: SignedIn['state']): boolean {
  const [ready, setReady] = useState(!embedRequested);

  useEffect(() => {
    if (!embedRequested) return undefined;
    const leaving = new AbortController();
    const signal = AbortSignal.any([leaving.signal, AbortSignal.timeout(10_000)]);
    // An app that may not be embedded works as in any other frame.
    askServer(signal)
      .catch(() => {})
      .finally(() => setReady(true));
    return () => leaving.abort();
  }, []);

  const signedIn = state === 'in';
  const isKnown = signedIn || state === 'out';
  useEffect(() => {
    if (!ready || !isKnown || !crmEmbed.active) return;
    postToCrmHost({ v: 1, type: 'varno:ready', signedIn, features: crmHostFeatures });
  }, [ready, isKnown, signedIn]);

  return ready;
}

async function askServer(signal: AbortSignal): Promise<void> {
  const response = await fetch('/api/embed', { signal });
  const { ancestors } = (await response.json()) as { ancestors?: unknown };
  const origin = allowedEmbedOrigin(embedQuery, Array.isArray(ancestors) ? ancestors : []);
  if (origin) startCrmEmbed(origin);
}
