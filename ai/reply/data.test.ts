/*
 * Feeds readList and readObject the kind of replies that models send, with fences, thoughts,
 * sentences and broken ends around the JSON, and fixes what comes out. The border that matters
 * runs between an empty list and UnreadableReply: a reply that can't be read has to throw, or it
 * would pass for a search without findings. The small readers stand in for a caller's own entry
 * function.
 */
import { describe, expect, it } from 'vitest';
import { readList, readObject, replyNumber, replyText, UnreadableReply } from './data';

const text = (value: unknown) => (typeof value === 'string' ? value : null);
/**
 * Null makes readList drop the entry; the ?. lets an entry that is itself null get that far
 * without a TypeError.
 */
const finding = (value: unknown) => replyText((value as { a?: unknown } | null)?.a) || null;

describe('a list', () => {
  it.each([
    ['a fence and sentences around it', 'Gern [wie gewünscht]:\n```json\n[{"a":"x"}]\n```\nViel Erfolg [1]!', ['x']],
    ['thoughts that hold brackets', '<think>Etwa [{"a":"falsch"},{"a":"auch"}]?</think>[{"a":"x"}]', ['x']],
    ['thoughts without their beginning', 'Etwa [{"a":"falsch"},{"a":"auch"}]?</think>[{"a":"x"}]', ['x']],
    ['the example of the format before it', 'Format: [{"a":"…"}]\n[{"a":"eins"},{"a":"zwei"}]', ['eins', 'zwei']],
    ['a trailing comma, a comment and a raw line break', '[ // Funde\n{"a":"x\ny",},]', ['x\ny']],
    ['a German quotation closed by a straight mark', '[{"a":"„Komm", sagte er. „Jetzt!""}]', ['„Komm“, sagte er. „Jetzt!“']],
    ['a quotation that only opens, before a trailing comma', '[{"a":"„Komm",},]', ['„Komm']],
    ['brackets and marks inside its texts', '[{"a":"„so\\" ] }"}]', ['„so" ] }']],
    ['an object around it', '{"hinweise":[],"ergebnis":{"funde":[{"a":"x"}]}}', ['x']],
    ['a single entry', '{"a":"x","orte":["Hafen"]}', ['x']],
    ['entries one below the other', '1. {"a":"x"}\n2. {"a":"länger"}', ['x', 'länger']],
    ['entries of another shape', '[{"a":"x"},{"b":1},null,"y"]', ['x']],
    ['an entry that breaks off', '{"funde":[{"a":"x"},{"a":"y","orte":["Hafen"],"grund":"hal', ['x']],
  ])('is read in spite of %s', (_, reply, expected) => {
    // Where the second entry breaks off, scan remembers the comma behind {"a":"x"} as the end of
    // the last whole entry, so the list is closed there and the inner ["Hafen"] isn't mistaken for
    // the answer.
    expect(readList(reply, finding)).toEqual(expected);
  });

  it('of texts is not split at a quotation, nor filled with half a text or the sentence before it', () => {
    expect(readList('["„Komm", sagte er."]', text)).toEqual(['„Komm“, sagte er.']);
    expect(readList('Hier sind sie: ["leise", "sacht", "behu', text)).toEqual(['leise', 'sacht']);
  });

  it.each(['[]', '```json\n[ ]\n```', '{"funde":[]}', 'Ich habe nichts gefunden: [].'])('is empty when the model says %j', reply => {
    expect(readList(reply, finding)).toEqual([]);
  });

  it.each([
    '',
    'Es tut mir leid, das geht nicht.',
    'Es tut mir leid [keine Angabe], das geht nicht.',
    '- [ ] Kommas prüfen',
    '{"funde":[',
    '{"funde":[],"weitere":[{"a":"hal',
    '[{"a":"hal',
    '[{"b":1}]',
    '{}',
    '{"error":"abgelehnt","details":[]}',
    'Leer wäre:\n[]\nAber: [{"a":"hal',
    '<think>[{"a":"x"}]',
  ])('never reads as "nothing found" when the model says %j', reply => {
    // An empty list counts when it closes, ends its line and no other stretch contradicts it. "- [
    // ] Kommas prüfen" fails on the words behind the bracket, the object with an error because
    // listsIn skips it.
    expect(() => readList(reply, finding)).toThrow(UnreadableReply);
    expect(() => readList(reply, text)).toThrow(UnreadableReply);
  });
});

describe('an object', () => {
  const rating = ({ note, grund }: Record<string, unknown>) => (grund ? { note: replyNumber(note), grund: replyText(grund) } : null);

  it.each([
    'Mein Urteil: {"note": 7,5, "grund": "dicht"} Fertig.',
    '[{"note":"7,5","grund":["dicht"]}]',
    `{"urteil":{note: 7.5, grund: ' dicht'}}`,
  ])('is read from %j', reply => {
    expect(readObject(reply, rating)).toEqual({ note: 7.5, grund: 'dicht' });
  });

  // One stretch that breaks off refuses the whole reply before rating is asked, so the finished
  // inner object with "innen" can't stand in for the outer one.
  it.each(['Dazu kann ich nichts sagen.', '{"note":7}', '{"note":7,"grund":"dic', '{"teile":[{"note":1,"grund":"innen"}],"grund":"dic'])(
    'is not made up from %j',
    reply => expect(() => readObject(reply, rating)).toThrow(UnreadableReply),
  );
});
