/*
 * Words the messages a reader gets about the second copy, after a recovery and when the copy can't
 * be written. Both exported functions build a Notice from their argument alone, without keeping
 * state or showing anything. The recovery message takes the first case that fits: an unreadable
 * catalogue, an interrupted recovery, full success, then losses. The failure message separates a
 * full disk from other reasons.
 */
import type { Recovery } from '../../lib/second-copy/second-copy';
import { fullDisk } from '../../lib/store/trouble';
import { reasonOf } from '../../lib/text';
import { nameOfKey } from '../../works/published';

/** Title, text and sign of a message. */
export type Notice = [title: string, message: string, sign: string];

const moment = (time: number) => `${new Date(time).toLocaleString('de-DE', { dateStyle: 'long', timeStyle: 'short' })} Uhr`;

const most = 6;

/**
 * Duplicates go before counting, so the remainder counts distinct names: eight different ones give
 * the first six and "und 2 weitere", exactly six get no addition.
 */
function listed(names: readonly string[]): string {
  const all = [...new Set(names)];
  const more = all.length - most;
  return all.slice(0, most).join(', ') + (more > 0 ? ` und ${more} weitere` : '');
}

/** What happened to the stores, and how recent that is which came back. */
export function recoveryNotice({ at, older = [], olderAt, lost, spoilt = [], error, wasOlder, unreadable }: Recovery): Notice {
  // Has to come first: nothing was brought back here, so the sentences below about a recovered
  // state would be untrue.
  if (unreadable)
    return [
      'Deine Bücher fehlen',
      `Der Speicher des Fensters ist leer, und das Verzeichnis der zweiten Kopie ist beschädigt; ihre Dateien mit deinen Texten liegen noch im Ordner „${unreadable}“.`,
      '⚠️',
    ];
  const state = at === null ? 'bis zum letzten gespeicherten Wort' : `mit dem Stand vom ${moment(at)}`;
  const happened = wasOlder ? 'Im Speicher des Fensters lag ein älterer Stand' : 'Der Speicher des Fensters war geleert oder beschädigt';
  // Returns before the losses are put together, so `lost`, `older` and `spoilt` go unmentioned in
  // this case.
  if (error) {
    const message =
      `${happened}, und noch nicht alles ließ sich aus der zweiten Kopie zurückholen: ${reasonOf(error)} ` +
      'Die Kopie ist unverändert. Schaffe Platz auf dem Datenträger und starte die Tintenkate neu.';
    return ['Es ist noch nicht alles zurück', message, '⚠️'];
  }
  const sentences = [`${happened}; die Tintenkate hat deine Bücher ${state} aus ihrer zweiten Kopie zurückgeholt.`];
  if (wasOlder) sentences.push('Was dabei ersetzt wurde, bleibt als Sicherung im Speicher, bis du sie im Speicher-Doktor löschst.');
  // A condition that fails leaves undefined or 0 in place of a sentence. The filter keeps strings,
  // so the length below counts real losses.
  const losses = [
    olderAt && older.length && `Auch die Kopie war beschädigt. Auf dem Stand vom ${moment(olderAt)} sind: ${listed(older.map(nameOfKey))}.`,
    spoilt.length &&
      `Nicht mehr lesbar: ${listed(spoilt.map(({ key, what }) => `${what} (${nameOfKey(key)})`))}. Alles andere darin ist da.`,
    lost.length && `Verloren: ${listed(lost.map(nameOfKey))}. Bitte sieh deine Werke durch.`,
  ].filter(sentence => typeof sentence === 'string');
  if (!losses.length) return ['Deine Bücher sind zurück', sentences.join(' '), '✓'];
  return ['Nicht alles ist zurück', [...sentences, ...losses].join(' '), '⚠️'];
}

/** The copy lies beside the stores: on a full disk they can't save either, and then the banner says so. */
export function failureNotice(error: unknown): Notice {
  const reason = reasonOf(error);
  // A full disk shows either by its code within the reason or by a reason that already is the
  // shared wording.
  const isFull = reason.includes('(ENOSPC)') || reason === fullDisk();
  const advice = isFull
    ? 'Sobald dort wieder Platz ist, geht es von selbst weiter.'
    : 'Gespeichert wird weiterhin. Sichere dein Werk vorsichtshalber in einer Projektdatei.';
  const message = `Die zweite Kopie deiner Bücher kann gerade nicht nachgeführt werden: ${isFull ? fullDisk() : reason} ${advice}`;
  return ['Zweite Kopie nicht möglich', message, '⚠️'];
}
