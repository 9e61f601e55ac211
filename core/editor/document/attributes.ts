import type { AttributeSpec } from 'prosemirror-model';

type Test = (value: unknown) => boolean;

/**
 * An attribute of the schema that takes its default and what passes the test. Attributes become tag names, styles and URLs, so the
 * framework throws rather than build a node or mark with anything else. Without a default it is required.
 */
export function attribute(test: Test, ...unset: [value?: unknown]): AttributeSpec {
  return {
    ...(unset.length && { default: unset[0] }),
    validate(value) {
      if (value !== unset[0] && !test(value)) throw new RangeError(`Ungültige Formatierung: ${JSON.stringify(value)}`);
    },
  };
}

export const isText: Test = value => typeof value === 'string';
export const isFlag: Test = value => typeof value === 'boolean';
export const oneOf =
  (...values: unknown[]): Test =>
  value =>
    values.includes(value);
export const within =
  (least: number, most: number): Test =>
  value =>
    typeof value === 'number' && value >= least && value <= most;
