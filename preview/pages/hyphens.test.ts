// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { countUnits } from './cut';
import { loadHyphenation, textOf } from './hyphens';

test('German words can end a line, and places in the manuscript stay what they were', async () => {
  const hyphenate = await loadHyphenation();
  const divided = (html: string) => {
    const box = document.createElement('div');
    box.innerHTML = html;
    const block = box.firstElementChild as HTMLElement;
    const before = [block.textContent, countUnits(block)];
    hyphenate(block);
    expect([textOf(block), countUnits(block)]).toEqual(before);
    return block.textContent!.replaceAll('\u00ad', '|');
  };
  expect(divided('<p>»Abends <em>Gesellschafterin</em>,<br>Bettuch«</p>')).toBe(
    '»Abends Ge|sell|schaf|te|rinBet|tuch«'.replace('rinB', 'rin,B'),
  );
  expect(divided('<p>www.gesellschaft.de</p>')).toBe('www.gesellschaft.de');
  expect(divided('<h2>Gesellschaften</h2>')).toBe('Gesellschaften');
  expect(divided('<h2>GESELLSCHAFTSSPIELE und mehr</h2>')).toBe('GE|SELL|SCHAFTS|SPIELE und mehr');
  expect(divided('<p style="text-align: center;"><strong>Kartoffeln</strong></p>')).toBe('Kartoffeln');
  expect(divided('<p style="text-align: center;">Gesellschafterinnen</p>')).toContain('Ge|sell|schaf');
  const motto = 'Wer in der See den Weg nicht weiß, der frage den Wind und nicht die Leute am Ufer, ';
  expect(divided(`<p style="text-align: center;">${motto}Kartoffeln</p>`)).toMatch(/Kar\|tof\|feln$/);
  expect(divided('<p>Gesell\u00adschafterin</p>')).toBe('Gesell|schafterin');
});
