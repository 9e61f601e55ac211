/*
 * Checks the path guard's promises: grants bound to owner, path and kind of access, their expiry,
 * the cap on paths, and the refusal of malformed arguments. A test clock moves the time, so the
 * half hour passes without waiting.
 */
import path from 'node:path';
import { expect, test } from 'vitest';
import { TestClock } from '../lib/async/test-clock';
import { makePathGuard } from './path-guard';

const minute = 60_000;
const refusal = 'Dateizugriff verweigert: Bitte die Datei vorher im nativen Öffnen-/Speichern-Dialog wählen.';

test('a file is open only to the page, the kind of access and the half hour that a dialog gave', async () => {
  const clock = new TestClock(1);
  const guard = makePathGuard(clock);
  const book = path.resolve('/tmp/buch.tintenkate');
  // The `..` is folded away before the path is stored, so the plain path finds the same grant.
  expect(guard.grant(1, '/tmp/texte/../buch.tintenkate', 'read')).toBe(book);
  expect(guard.requireGrant(1, book, 'read')).toBe(book);
  for (const refused of [
    () => guard.requireGrant(1, book, 'write'),
    () => guard.requireGrant(2, book, 'read'),
    () => guard.requireGrant(1, '/tmp/Buch.tintenkate', 'read'),
  ])
    expect(refused).toThrow(refusal);

  await clock.pass(20 * minute);
  guard.grant(1, book, 'write'); // renews both
  // The renewal at minute 20 moved the end to minute 50 for both permissions. One millisecond
  // before it reading still works; at minute 50 exactly the grant is over.
  await clock.pass(30 * minute - 1);
  expect(guard.requireGrant(1, book, 'read')).toBe(book);
  await clock.pass(1);
  expect(() => guard.requireGrant(1, book, 'write')).toThrow(refusal);

  guard.grant(1, book, 'write');
  guard.revoke(1);
  expect(() => guard.requireGrant(1, book, 'write')).toThrow(refusal);
});

test('the path granted first makes room for the 101st, even when it was renewed', () => {
  const guard = makePathGuard(new TestClock());
  for (let i = 0; i < 100; i++) guard.grant(1, `/tmp/${i}`, 'read');
  // Setting a key that a Map already holds keeps its place, so `/tmp/0` stays the oldest and is
  // the one dropped for `/tmp/100`.
  guard.grant(1, '/tmp/0', 'read');
  expect(guard.requireGrant(1, '/tmp/1', 'read')).toBe(path.resolve('/tmp/1')); // a renewal pushes nobody out
  guard.grant(1, '/tmp/100', 'read');
  expect(() => guard.requireGrant(1, '/tmp/0', 'read')).toThrow(refusal);
  expect(guard.requireGrant(1, '/tmp/1', 'read')).toBe(path.resolve('/tmp/1'));
});

test.each<[unknown[], string]>([
  [[1, '/tmp/a', 'delete'], 'Ungültiges Recht'],
  [[1.5, '/tmp/a', 'read'], 'Ungültiges Fenster'],
  [[1, '  ', 'read'], 'Ungültiger Dateipfad'],
  [[1, 'a\0b', 'read'], 'Ungültiger Dateipfad'],
  [[1, ['/tmp/a'], 'read'], 'Ungültiger Dateipfad'],
])('refuses %j', (args, message) => {
  // Both methods check their arguments first, so each row must give the same message twice. The
  // casts let wrong types past the compiler.
  const guard = makePathGuard();
  expect(() => (guard.grant as (...args: unknown[]) => string)(...args)).toThrow(message);
  expect(() => (guard.requireGrant as (...args: unknown[]) => string)(...args)).toThrow(message);
});
