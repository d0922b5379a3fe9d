/*
 * Reads and changes the person's signature and the business logo. All of it hangs on one cached
 * query: saving puts the server's answer into it, while the other changes mark it as stale so that
 * it is read again.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { BusinessLogo, PersonalSignature } from '#shared/records/signatures.ts';
import type { Signature } from '#shared/rules/signatures.ts';
import { apiRequest, LONG_PATIENCE_MS, sendBytes } from '#web/foundation/api.ts';
import { useCan } from '#web/foundation/me.tsx';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

const signatureQuery = queryOptions({
  queryKey: ['varno', 'signature'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<PersonalSignature>('GET', '/me/signature'),
});
/** Nothing for those who write to no customer. */
export const useMySignature = () => useQuery({ ...signatureQuery, enabled: useCan()('ticket.work') });

/**
 * Queries on screen are fetched again at once; the promise settles when they are done.
 */
const readAgain = () => appQueryCache.invalidateQueries(signatureQuery);

/**
 * The PUT answers with the whole personal signature, so no second request is needed to show it.
 */
export async function saveSignature(signature: Signature): Promise<void> {
  await showAnswer(signatureQuery, await apiRequest<PersonalSignature>('PUT', '/me/signature', signature));
}

type SignatureWords = {
  title?: string | null;
  tagline?: string | null;
  disclaimer?: string | null;
  /** Written without an AI engine. */
  sample: boolean;
};
/**
 * Here disclaimer is a yes or no; in the answer it is the text itself, or null.
 */
type AboutPerson = { name: string; title: string | null; website: string | null; disclaimer: boolean };

/** Halvo Qimo writes them. */
export const writeSignature = (about: AboutPerson) =>
  apiRequest<SignatureWords>('POST', '/ketto-ai/signature', about, { patience: LONG_PATIENCE_MS });

/**
 * Waits for the new reading too, so a caller that awaits this goes on after the refetch.
 */
export async function removeSignature(): Promise<void> {
  await apiRequest('DELETE', '/me/signature');
  await readAgain();
}

/**
 * v is part of the address, so a logo with another v is not served from the browser's copy of the
 * old one.
 */
export const logoUrl = ({ v }: BusinessLogo): string =>
  `/api/v1/organization/logo?v=${encodeURIComponent(v)}`;

/**
 * The logo comes with the signature query, which therefore has to be read again. That is not
 * awaited: the caller gets the new logo as soon as the upload is answered.
 */
export async function uploadLogo(picture: Blob): Promise<BusinessLogo> {
  const logo = await sendBytes<BusinessLogo>('PUT', '/organization/logo', picture, {
    'Content-Type': picture.type,
  });
  void readAgain();
  return logo;
}

export async function removeLogo(): Promise<void> {
  await apiRequest('DELETE', '/organization/logo');
  void readAgain();
}
