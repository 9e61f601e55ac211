// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { parseInert } from '../lib/clean-html';
import { matterFindings, textFindings } from './audit';
import { bookMatterDefaults } from './record-defaults';

const text = '<p>Der Nebel kam in jenem Herbst früher.</p>';
const blank = '<p><br></p>';
const divider = '<div class="scene-divider">§</div>';
const pageBreak = '<div data-manual-page-break="1"><span>┼ Seitenumbruch</span></div>';

const audit = (html: string, keepSceneDividerWithNext = true) => textFindings([parseInert(html)], { keepSceneDividerWithNext });

test.each([
  [blank, []],
  [`${text}${blank.repeat(5)}${text}<p>\u00a0</p>${pageBreak}`, ['Leerzeilen', 'Leerzeilen']],
  [`${blank}<p><img></p>${blank}`, []],
  [`<h2>Ebbe</h2>${blank}<img>${pageBreak}`, ['Kapitel']],
  [`<h2>Ebbe</h2>${divider}${text}`, []],
  [`${text}${divider}${blank}<h2>Flut</h2>${text}`, ['Szenentrenner']],
  [`<p>${'a'.repeat(17)}</p><h2>Flut</h2><p>${'a'.repeat(18)}</p><h2>Ebbe</h2><p>Ja.</p>${blank}<h3>Wind</h3>${text}`, ['Kurzer Absatz']],
  [`<p>Ja.</p><h2>Flut</h2>${blank}${blank}${text}${divider}`, ['Seitenwechsel', 'Leerzeilen', 'Szenentrenner', 'Kurzer Absatz']],
])('the audit names what would show in print, and nothing else: %#', (html, types) => {
  expect(audit(html).map(finding => finding.type)).toEqual(types);
});

test('a finding quotes its heading and points at its place', () => {
  const [blankLines, heading] = audit('<h1> Ebbe </h1><p></p><p id="zweite"></p><p></p>');
  expect(blankLines!.el.id).toBe('zweite');
  expect(heading!.text).toBe('„Ebbe“ hat keinen folgenden Absatz.');
  expect(audit(divider, false).map(finding => finding.type)).toEqual(['Szenentrenner']);
});

test('pages that are switched on but empty are named', () => {
  const matter = {
    ...bookMatterDefaults,
    titlePageEnabled: true,
    author: ' ',
    imprintEnabled: true,
    imprintText: '©',
    dedicationEnabled: true,
  };
  expect(matterFindings(matter, document.body).map(finding => finding.type)).toEqual(['Titelseite', 'Widmung']);
});
