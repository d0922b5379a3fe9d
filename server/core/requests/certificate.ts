/** Browsers speak HTTP/2 only over TLS, so a server on one's own computer needs a certificate of its own. */

import { X509Certificate } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { generate } from 'selfsigned';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

type Certificate = { key: string; cert: string };

const RENEWED_BEFORE_MS = 30 * DAY_MS;

/** Kept between starts: a browser that was told to trust it goes on doing so. */
export async function ownCertificate(folder: string): Promise<Certificate> {
  const file = join(folder, 'certificate.json');
  if (existsSync(file)) {
    const kept = JSON.parse(readFileSync(file, 'utf8')) as Certificate;
    const ends = new X509Certificate(kept.cert).validToDate.getTime();
    if (ends - RENEWED_BEFORE_MS > Date.now()) return kept;
  }
  const { private: key, cert } = await generate([{ name: 'commonName', value: 'localhost' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    extensions: [
      {
        name: 'subjectAltName',
        altNames: [
          { type: 2, value: 'localhost' },
          { type: 7, ip: '127.0.0.1' },
          { type: 7, ip: '::1' },
        ],
      },
    ],
  });
  writeFileSync(file, JSON.stringify({ key, cert }), { mode: 0o600 });
  return { key, cert };
}
