import path from 'node:path';
import { type Clock, realClock } from '../lib/async/clock';

export type Permission = 'read' | 'write';

const lifetime = 30 * 60 * 1000;
const mostPaths = 100;

/**
 * Remembers which files the author has pointed at in a native dialog, for each page that asked. The page may touch no
 * other file. Paths are compared in their absolute, folded form; links and letter case are not resolved.
 */
export function makePathGuard(clock: Pick<Clock, 'now'> = realClock) {
  const owners = new Map<number, Map<string, { permissions: Set<Permission>; expires: number }>>();

  return {
    /** Allows this kind of access to the path for half an hour from now on, and returns the canonical path. */
    grant(owner: number, filePath: unknown, permission: Permission): string {
      const canonical = check(owner, filePath, permission);
      const grants = owners.get(owner) ?? new Map();
      owners.set(owner, grants);
      const now = clock.now();
      for (const [known, { expires }] of grants) if (expires < now) grants.delete(known);
      if (grants.size >= mostPaths && !grants.has(canonical)) grants.delete(grants.keys().next().value);
      const permissions = grants.get(canonical)?.permissions ?? new Set();
      grants.set(canonical, { permissions: permissions.add(permission), expires: now + lifetime });
      return canonical;
    },

    /** The canonical path when this access is allowed now; throws otherwise. Neither uses the grant up nor renews it. */
    requireGrant(owner: number, filePath: unknown, permission: Permission): string {
      const canonical = check(owner, filePath, permission);
      const grant = owners.get(owner)?.get(canonical);
      if (!grant?.permissions.has(permission) || grant.expires <= clock.now())
        throw new Error('Dateizugriff verweigert: Bitte die Datei vorher im nativen Öffnen-/Speichern-Dialog wählen.');
      return canonical;
    },

    revoke(owner: number) {
      owners.delete(owner);
    },
  };
}

export type PathGuard = ReturnType<typeof makePathGuard>;

function check(owner: unknown, filePath: unknown, permission: unknown): string {
  if (permission !== 'read' && permission !== 'write') throw new Error('Ungültiges Recht');
  if (!Number.isSafeInteger(owner)) throw new Error('Ungültiges Fenster');
  if (typeof filePath !== 'string' || !filePath.trim() || filePath.includes('\0')) throw new Error('Ungültiger Dateipfad');
  return path.resolve(filePath);
}
