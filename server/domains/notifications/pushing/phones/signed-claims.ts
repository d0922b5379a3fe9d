import { type KeyLike, sign } from 'node:crypto';

const asText = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');

/** By such a text (a JSON Web Token, RFC 7519) push services know who sends. */
export function signedClaims(alg: 'ES256' | 'RS256', key: KeyLike, claims: object, keyId?: string): string {
  const text = `${asText({ alg, typ: 'JWT', ...(keyId && { kid: keyId }) })}.${asText(claims)}`;
  return `${text}.${sign('sha256', Buffer.from(text), { key, dsaEncoding: 'ieee-p1363' } as never).toString('base64url')}`;
}
