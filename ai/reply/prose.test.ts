/*
 * Follows replies from the raw text of a model to what may reach the author, through
 * withoutCourtesies and the four readers of prose. Two dangers are held against each other
 * throughout: leaving in what the model says about its text or copies from the prompt, and cutting
 * sentences that belong to the novel. The readers differ in how much repetition they bear, so the
 * same copied sentence can be dropped from new text, kept in an answer, or make a reader throw
 * when nothing else is left.
 */
import { expect, test } from 'vitest';
import { withoutCourtesies } from './courtesies';
import { readAnswer, readNewText, readReport, readRevision } from './prose';

/**
 * What was sent along with the reply. The prompt is what copies are measured against, the name is
 * the word by which a model may announce its text, and wishes hold the author's own words, which
 * may return.
 */
const question = (prompt: string, wishes = ['']) => ({ prompt, system: 'Du bist Autor.', name: 'Weiterführung', wishes });

test.each([
  'Gerne! Hier ist die Fortsetzung:\n\nEs zog.\n\nIch hoffe, das hilft.',
  'Natürlich! Ich habe den Absatz überarbeitet:\n```\nEs zog.\n```',
  '**Überarbeitete Fassung:**\nEs zog.\n\nLass mich wissen, ob es dir gefällt!',
  'Hier sind zwei weitere Absätze:\n---\nEs zog.\n---\nWenn du möchtest, schreibe ich weiter.',
  'Here is the continuation:\n\nEs zog.',
  'Gerne!\n\nHier ist die Weiterführung:\n\nEs zog.\n\nViel Erfolg beim Schreiben!\n\nSoll ich die Szene weiterschreiben?',
  'Gerne! Ich habe die Szene überarbeitet und gestrafft.\n\nEs zog.',
  'Natürlich! Hier ist die Fortführung deines Textes.\n\nEs zog.',
  'Hier ist die überarbeitete Version mit mehr Sinnesdetails.\n\nEs zog.\n\nViel Erfolg mit deinem Manuskript!',
  'Natürlich. Ich habe den Text behutsam überarbeitet.\n\nEs zog.\n\nViel Erfolg bei der weiteren Ausarbeitung!',
  '"""\nEs zog.\n"""',
])('of %j only the prose is kept', reply => {
  // Courtesies can stand in several lines on both sides: "Gerne!" and "Hier ist die
  // Weiterführung:" above, "Viel Erfolg …" and "Soll ich …" below. Taking away one line at either
  // end would leave the other, which is why withoutCourtesies loops.
  expect(withoutCourtesies(reply)).toBe('Es zog.');
});

test.each([
  'Natürlich wußte Dubslav, was das hieß.\nEs zog.\nIch hoffe, dachte er, sie kommt.',
  'Natürlich, sagte er:\n»Komm.«',
  'Hier ist es kalt.\nSie fror.\nSoll ich gehen?',
  'Gerne hätte er sie gefragt.\nEs zog.\nWenn ich nur weiter könnte.',
  'Ich habe die Fassung verloren.\nEs zog.\nIch hoffe, sie findet heim.',
  'Hier ist der Brief, den sie fand:\n* * *\nDiesmal schwieg sie.',
  'Hier ist die Fortsetzung unseres Weges:\nEs zog.\nViel Spaß beim Tanzen!',
  'Hier ist die Fortsetzung unseres Weges: Wir gehen nach Norden.\nEs zog.',
  'Natürlich, ich habe den Text gelesen.\nEs zog.',
  'Es zog.\n---\nDas Ende der Szene sah er nicht mehr.',
  'Hier ist die Fortsetzung unseres Weges.\nEs zog.',
  `Hier ist der Text, ${'den sie so lange gesucht hat, '.repeat(6)}rief er:\nEs zog.`,
])('%j is a novel and stays whole', reply => {
  // These come close to the patterns on purpose. The last one has the form of an announcement,
  // "Hier ist der Text … :", but its first line is 207 characters long and LONGEST_COURTESY is
  // 160; "unseres Weges" is spared by notOurs.
  expect(withoutCourtesies(reply)).toBe(reply);
});

test('a model announces its text by the name under which it was asked for', () => {
  const reply = 'Hier ist das Gedicht:\n\nEs zog.';
  expect(readNewText(reply, { ...question(''), name: 'Gedicht' })).toBe('Es zog.');
  // "Gedicht" is in none of the fixed word lists, so under the name "Weiterführung" the same line
  // counts as prose.
  expect(readNewText(reply, question(''))).toBe(reply);
});

test('a greeting goes also above a line of dashes and below a heading, and nothing else with it', () => {
  // The greeting has to go before the remark is looked for. With "Gerne!" still in place the
  // dashes would be at index 1, "In diesem Text" would read as a remark about the text above, and
  // the whole prose would be cut.
  expect(withoutCourtesies('Gerne!\n---\nIn diesem Text zog es.\nSehr.')).toBe('In diesem Text zog es.\nSehr.');
  expect(withoutCourtesies('## Kapitel 4: Nacht\nGerne! Hier ist es:\nEs zog.')).toBe('## Kapitel 4: Nacht\nEs zog.');
});

test('a sentence that stands in the question goes, a word or a short reply does not', () => {
  const sent = question('"""\nEr ging langsam über die Brücke in die Stadt. Ja.\n"""');
  // withoutCourtesies by itself stops at the copied sentence, since it looks for a greeting in the
  // first line with text. "Fortsetzung:" can go once the copy above it is gone.
  expect(readNewText('Er ging langsam über die Brücke in die Stadt.\n\nFortsetzung:\nEs zog.', sent)).toBe('Es zog.');
  // "Ja." stands in the prompt as well, but is too short to count as a copy.
  expect(readNewText('Er ging langsam über die Brücke in die Stadt. Dort schlug es gerade neun. Ja.', sent)).toBe(
    'Dort schlug es gerade neun. Ja.',
  );
});

test.each([
  ['Sie öffnete die Tür und', 'Sie öffnete die Tür und trat hinaus.', 'trat hinaus.'],
  ['Er schwieg. »Komm jetzt heim.«', '»Komm jetzt heim.« Sie ging.', 'Sie ging.'],
  ['»Wo ist Ruth?«', '»Ruth?« Er lachte.', '»Ruth?« Er lachte.'],
  ['Sie öffnete die Tür...', 'Sie öffnete die Tür... und trat hinaus.', 'und trat hinaus.'],
  ['Er ging zu ihr', ', wie immer, ohne ein Wort.', ', wie immer, ohne ein Wort.'],
  ['Sie öffnete die Tür.', 'Sie öffnete die Tür! Draußen stand niemand.', 'Draußen stand niemand.'],
  ['Sie öffnete die Tür.', 'Sie öffnete die Tür\n\nDraußen stand niemand.', 'Draußen stand niemand.'],
  ['Sie öffnete die Tür.', 'Sie öffnete die Tür, und draußen stand niemand.', 'Sie öffnete die Tür, und draußen stand niemand.'],
  ['Sie öffnete die Tür.', 'Sie öffnete die Tür – draußen stand niemand.', 'Sie öffnete die Tür – draußen stand niemand.'],
  [
    'Sie ging langsam durch die leere Halle zur Tür.',
    'Es zog. Sie ging langsam durch die leere Halle zur Tür und rief.',
    'Sie ging langsam durch die leere Halle zur Tür und rief.',
  ],
])('what goes on from %j doesn’t say its last words again', (before, reply, rest) => {
  // The end of the passage and the start of the reply are compared without regard to the closing
  // mark, so "Tür." and "Tür!" are the same sentence. Where a comma, a dash or "und" carries a
  // finished sentence on, it is a new one and stays whole. One shared word, as in "»Ruth?«", is no
  // repetition either.
  expect(readNewText(reply, question(`Führe fort:\n"""\nEs zog.\n\n${before}\n"""`))).toBe(rest);
});

test('a formula of the book may come again among new sentences', () => {
  const text = 'Sie stand auf. Nach diesen Worten ging der Priester wieder zu seinem Sitze. Es zog.';
  // Unlike a copied sentence that opens the reply, this one follows a new sentence, "Sie stand
  // auf.", and there a single repetition is kept.
  expect(readNewText(text, question('Nach diesen Worten ging der Priester wieder zu seinem Sitze. Er schwieg.'))).toBe(text);
});

test('what is sung again among new sentences stays, also when it is long', () => {
  const song = '»Schlaf, mein Schiff, im dunklen Hafen, alle, die dich draußen trafen, ziehen still die Netze ein.«';
  const evening = `Am Abend standen die Frauen wieder vor der Hütte und sangen: ${song}`;
  const before = `${song} Sie schwieg lange und sah auf das dunkle Wasser hinaus.`;
  // The song is tried both in the middle of new sentences and at the very end, because a
  // repetition at the edge of a reply is easily taken for a copy.
  for (const text of [
    `${evening} Ruth blieb stehen und hörte zu, bis es dunkel war.`,
    `Ruth kam erst spät und müde vom Strand heim. ${evening}`,
  ])
    expect(readNewText(text, question(before))).toBe(text);
  // Now the sentence behind the song is copied too, and new are just "Ruth sang:" and "Es wurde
  // still.". The reader throws instead of handing on such a remnant.
  expect(() => readNewText(`Ruth sang: ${before} Es wurde still.`, question(before))).toThrow('nur wiederholt');
});

test('a copied page goes from among new sentences, also when it begins with a speech', () => {
  const page = '»Geh nicht hinaus, das Wasser kommt heute früher.« Sie nahm trotzdem die Lampe und ging langsam über das Watt.';
  const [first, last] = [
    'Am Morgen lag das Boot kieloben im Schilf, und keiner wollte es gewesen sein.',
    'Nur Hansen sah lange zum Turm hinauf.',
  ];
  const more =
    'Ruth fragte jeden, der vorüberkam, nach der Lampe und nach dem Licht auf der Mole, doch die Fischer zuckten nur die Achseln.';
  // Both copies of the page go, the one in the middle and the one at the end, and the new
  // paragraphs stay separated by a single blank line.
  expect(readNewText(`${first} ${more}\n\n${page}\n\n${last}\n\n${page}`, question(page))).toBe(`${first} ${more}\n\n${last}`);
});

test('what the author has asked for in her own words may come back', () => {
  const wish = 'Der Mond stand hoch über dem See und schwieg.';
  // The sentence is in the prompt and opens the reply, so it would go as a copy if it weren't
  // handed over among the wishes.
  expect(readNewText(`${wish} Es zog.`, question(`Baue ein: "${wish}"`, [wish]))).toBe(`${wish} Es zog.`);
});

test('a report may quote and tighten the text, but not be the text', () => {
  const text = 'Er ging nun langsam über die Brücke in die Stadt. Dort schlug es gerade neun.';
  const prompt = `Straffe:\n"""\n${text}\n"""`;
  const tightened = 'Variante 1: Er ging langsam über die Brücke in die Stadt. Dort schlug es neun.';
  expect(readReport(tightened, prompt)).toBe(tightened);
  // The tightened version differs by its label and by the dropped "nun" and "gerade"; the bare
  // text brings nothing new and throws.
  expect(() => readReport(text, prompt)).toThrow('nur deinen Text wiederholt');
});

test('a question is answered as the model answers it, but not with the whole text', () => {
  const quote = 'Der Wind trieb den Regen über das Watt. Es roch nach Tang.';
  const text = `Sie öffnete die Tür. ${quote} Niemand kam und sie ging heim.`;
  const prompt = `In welchen Sätzen beschreibe ich das Wetter? Bitte wörtlich.\n\n"""\n${text}\n"""`;
  const corrected = text.replace('kam und', 'kam, und');
  // The second answer is the whole text with one comma more. That comma is all the author asked to
  // see in a correction, so punctuation counts here, unlike at the seam of new text.
  for (const answer of [quote, corrected]) expect(readAnswer(answer, prompt)).toBe(answer);
  expect(() => readAnswer(`"""\n${text}\n"""`, prompt)).toThrow('nur deinen Text wiederholt');
  // Here the whole text is two words long, and giving it back is accepted as an answer.
  expect(readAnswer('Es zog.', 'Wörtlich?\n"""\nEs zog.\n"""')).toBe('Es zog.');
});

test.each([
  ['Es zog.', '"Es zog sehr."', 'Es zog sehr.'],
  ['Es zog.', 'Markierter Text:\n"Er rief: "Es zieht." Dann ging er."', 'Er rief: "Es zieht." Dann ging er.'],
  ['„Komm“, bat sie. „Bald.“', '"Komm her", bat sie. "Bald."', '"Komm her", bat sie. "Bald."'],
  ['Es zog.', 'Überarbeite den Text und verbessere dabei Stil und Lesefluss.\n\nÜberarbeiteter Text:\n"Es zog sehr."', 'Es zog sehr.'],
  ['Er bat sie heim.', '„Komm heim.“', '„Komm heim.“'],
  ['»Komm heim.«', '"Komm doch heim."', '"Komm doch heim."'],
  ['"Komm heim."', '""Komm doch heim.""', '"Komm doch heim."'],
  ['Hier ist mein Text:\nEs zog.', 'Hier ist mein Text:\nEs zog sehr.', 'Hier ist mein Text:\nEs zog sehr.'],
  ['Er las:\nMein Entwurf:\nEs zog.', 'Markierter Text:\n"Er las vor:\nMein Entwurf:\nEs zog."', 'Er las vor:\nMein Entwurf:\nEs zog.'],
])('of the revision of %j only the frame of the prompt goes', (passage, reply, revision) => {
  // The prompt has the form that withoutFrame looks for: a label in brackets, a colon and the
  // passage between straight marks. Marks around the revision go when the prompt put them there,
  // but stay when the passage is itself a speech: for "»Komm heim.«" the pair in the reply belongs
  // to the speech, and of a doubled pair the outer one goes. Lines such as "Mein Entwurf:" stay
  // because the passage contains them.
  expect(
    readRevision(
      reply,
      passage,
      question(`[Markierter Text]:\n"${passage}"\n\nÜberarbeite den Text und verbessere dabei Stil und Lesefluss.`),
    ),
  ).toBe(revision);
});

test('a revision may keep most of its passage, and changes a comma', () => {
  const passage = 'Er ging und sie blieb noch lange am Fenster stehen.';
  const sent = question(`Überarbeite:\n"${passage}"`);
  const revised = 'Er ging, und sie blieb noch lange am Fenster stehen.';
  expect(readRevision(revised, passage, sent)).toBe(revised);
  // The added marks don't make it a revision: without them it equals the passage, while one new
  // comma above is enough of a change.
  expect(() => readRevision(`"${passage}"`, passage, sent)).toThrow('nichts geändert');
});
