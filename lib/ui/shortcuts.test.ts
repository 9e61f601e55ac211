// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { isPressed, shortcuts } from './shortcuts';

test('no key asks for two things at once', () => {
  const doubles = [];
  for (const key of 'abcdefghijklmnopqrstuvwxyzäöüß0123456789+-=,.#< ')
    for (const shiftKey of [false, true])
      for (const altKey of [false, true]) {
        const code = key === ' ' ? 'Space' : `Key${key.toUpperCase()}`;
        const event = new KeyboardEvent('keydown', { key, code, shiftKey, altKey });
        const asked = shortcuts.filter(each => isPressed(each, event)).map(({ does }) => does);
        if (asked.length > 1) doubles.push({ key, shiftKey, altKey, asked });
      }
  expect(doubles).toEqual([]);
});
