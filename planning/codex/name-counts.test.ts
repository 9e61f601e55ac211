import { expect, test } from 'vitest';
import { countName } from './name-counts';

test.each([
  ['Marcus', 'Marcus, MARCUS und die Marcuskirche, aMarcus, Marcusö, Marcus’', 3],
  ['Ben', 'Ben saß drüben, übend. Bens Boot, Ben’s Boot, Benno.', 3],
  ['René', 'René kam. Renée nicht, „rené“ schon.', 2],
  ['Änne', 'Änne, ÄNNE und die Männe', 2],
  ['Dr. K.', 'Dr. K. ging, Drx Kx blieb, Dr. K.O. auch. Dr. K.', 2],
  ['Ilse (alt', 'Ilse (alt)', 1],
  ['', 'Ein Text.', 0],
])('„%s“ is counted as a whole word, letter for letter', (name, text, count) => {
  expect(countName(text, name)).toBe(count);
});

test.each([
  ['Hanna Brandt', 'Hanna kam. HANNA BRANDT, Hannas Brief, Hanna Brandt, Johanna und der Brandt.', 4],
  ['Lena Sommer', 'Im Sommer kam Lena.', 1],
  ['Frau Fischer', 'Die Frau des Fischers grüßte Frau Fischer.', 1],
  ['Jan Petersen', 'Jan kam, dann Jan Hinrichs, dann Jan Petersen.', 1],
  ['Dr. Hanna Brandt', 'Dr. Hanna Brandt schwieg. Hanna schwieg.', 2],
  ['Kommissarin Ilse „Illa“ Vogt', 'Die Kommissarin rief Illa. Illa kam, Ilse kaum.', 2],
  ['Anna Vogt', 'Anna-Lena rief Anna.', 1],
])('of „%s“ the first name counts where only she has it', (name, text, count) => {
  expect(countName(text, name, ['Jan Hinrichs'])).toBe(count);
});
