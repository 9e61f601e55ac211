/** The release feed, `{release, signature}`. `release` is JSON text, so that the very bytes that were signed are the ones checked. */
import { createPublicKey, verify } from 'node:crypto';

export interface Release {
  version: string;
  /** The archive's address, relative to the feed's. */
  file: string;
  size: number;
  sha256: string;
}

/** A version also names a folder, so nothing but three numbers is one. */
export const isVersion = (value: unknown): value is string => typeof value === 'string' && /^\d+\.\d+\.\d+$/.test(value);

export const isNewer = (version: string, than: string) => version.localeCompare(than, 'en', { numeric: true }) > 0;

function signedText(feed: string, publicKey: string): string | null {
  try {
    const { release, signature } = JSON.parse(feed);
    const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' });
    return verify(null, Buffer.from(release), key, Buffer.from(signature, 'base64')) ? release : null;
  } catch {
    return null;
  }
}

/** The release that a feed names. Throws unless the owner of this Ed25519 key (SPKI in Base64) has signed it. */
export function readFeed(feed: string, publicKey: string): Release {
  const signed = signedText(feed, publicKey);
  if (signed === null) throw new Error('Die Update-Liste trägt keine gültige Signatur.');
  const { version, file, size, sha256 } = JSON.parse(signed);
  if (!isVersion(version) || typeof file !== 'string' || !Number.isSafeInteger(size) || typeof sha256 !== 'string')
    throw new Error('Die Update-Liste hat ein unbekanntes Format.');
  return { version, file, size, sha256 };
}
