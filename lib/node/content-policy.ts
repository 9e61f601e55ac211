import { createHash } from 'node:crypto';
import { noteFirstKeys } from '../first-keys.ts';
import { OLLAMA_NATIVE_URL } from '../ollama.ts';
import { printWhenLoaded } from '../print-when-loaded.ts';

/** The frame through which the desktop window hears of a wish to close while its page hangs. No such site exists. */
export const watchOrigin = 'http://schliessen.invalid';

const own = "'self'";
const made = 'data: blob:';
/** The only scripts that a page may hold itself. */
const inline = [noteFirstKeys, printWhenLoaded].map(script => `'sha256-${createHash('sha256').update(script).digest('base64')}'`);

const allowed = {
  'default-src': "'none'",
  'script-src': [own, ...inline].join(' '),
  'worker-src': own,
  // A book's formatting stands in style attributes.
  'style-src': `${own} 'unsafe-inline'`,
  'img-src': `${own} ${made}`,
  'media-src': `${own} ${made}`,
  'font-src': `${own} ${made}`,
  'connect-src': `${own} ${made} ${OLLAMA_NATIVE_URL}`,
  'frame-src': watchOrigin,
  'base-uri': "'none'",
  'form-action': "'none'",
};

/**
 * The Content-Security-Policy: nothing runs or loads but the program's own files and what the page has made itself, and it
 * connects only to itself and the local model server. The build writes it into the page, from where the page's own windows
 * inherit it. A worker inherits nothing, so whoever serves the program's files sends it as a header too.
 */
export const contentPolicy = Object.entries(allowed)
  .map(rule => rule.join(' '))
  .join('; ');
