import type { Recovery } from '../../lib/second-copy/second-copy';
import { fullDisk } from '../../lib/store/trouble';
import { reasonOf } from '../../lib/text';

/** Title, text and sign of a message. */
export type Notice = [title: string, message: string, sign: string];

const moment = (time: number) => `${new Date(time).toLocaleString('de-DE', { dateStyle: 'long', timeStyle: 'short' })} Uhr`;

/** What happened to the stores, and how recent that is which came back. */
export function recoveryNotice({ at, olderAt, lost, error }: Recovery): Notice {
  const state = at === null ? 'bis zum letzten gespeicherten Wort' : `mit dem Stand vom ${moment(at)}`;
  const happened = 'Der Speicher des Fensters war geleert oder beschädigt';
  if (error) {
    const message =
      `${happened}, und noch nicht alles ließ sich aus der zweiten Kopie zurückholen: ${reasonOf(error)} ` +
      'Die Kopie ist unverändert. Schaffe Platz auf dem Datenträger und starte die Tintenkate neu.';
    return ['Noch nicht alles ist zurück', message, '⚠️'];
  }
  const sentences = [`${happened}; die Tintenkate hat deine Bücher ${state} aus ihrer zweiten Kopie zurückgeholt.`];
  if (olderAt) sentences.push(`Ein Teil war auch dort beschädigt und hat den Stand vom ${moment(olderAt)}.`);
  if (lost.length) {
    const what = lost.length === 1 ? 'Ein Eintrag ließ' : `${lost.length} Einträge ließen`;
    sentences.push(`${what} sich auch dort nicht mehr lesen. Bitte sieh deine Werke durch.`);
  }
  return sentences.length > 1 ? ['Nicht alles ist zurück', sentences.join(' '), '⚠️'] : ['Deine Bücher sind zurück', sentences[0]!, '✓'];
}

/** The copy lies beside the stores: on a full disk they can't save either, and then the banner says so. */
export function failureNotice(error: unknown): Notice {
  const reason = reasonOf(error);
  const isFull = reason.includes('(ENOSPC)') || reason === fullDisk();
  const advice = isFull
    ? 'Sobald dort wieder Platz ist, geht es von selbst weiter.'
    : 'Gespeichert wird weiterhin. Sichere dein Werk vorsichtshalber in einer Projektdatei.';
  const message = `Die zweite Kopie deiner Bücher kann gerade nicht nachgeführt werden: ${isFull ? fullDisk() : reason} ${advice}`;
  return ['Zweite Kopie nicht möglich', message, '⚠️'];
}
