// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { installSteppers, steppedValue } from './steppers';

afterEach(() => vi.useRealTimers());

test.each([
  ['', -1, '80.0'],
  ['', 1, '80.1'],
  ['148.25', 1, '148.35'],
  ['400', 1, '400.0'],
] as const)('a width of "%s" stepped by %i is %s', (value, direction, result) => {
  expect(steppedValue({ value, step: '0.1', min: '80', max: '400' }, direction)).toBe(result);
});

test('a held button repeats after a pause and stops when it is let go', () => {
  vi.useFakeTimers();
  const form = document.createElement('div');
  form.innerHTML = '<label><input id="pages" type="number" value="300" step="2"></label>';
  installSteppers([form]);
  const heard: string[] = [];
  form.addEventListener('input', event => heard.push((event.target as HTMLInputElement).value));
  const plus = form.querySelector('[title=Erhöhen]')!;
  plus.dispatchEvent(new MouseEvent('pointerdown'));
  vi.advanceTimersByTime(469);
  expect(heard).toEqual(['302']);
  vi.advanceTimersByTime(71);
  plus.dispatchEvent(new MouseEvent('pointerleave'));
  vi.advanceTimersByTime(1000);
  expect(heard).toEqual(['302', '304', '306']);
});
