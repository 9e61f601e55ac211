/** The value whose weights have the largest sum, of equal ones the first. Undefined when none weighs anything. */
export function mostCommon<Value>(weighed: readonly (readonly [value: Value, weight: number])[]): Value | undefined {
  const sums = new Map<Value | undefined, number>();
  for (const [value, weight] of weighed) sums.set(value, (sums.get(value) ?? 0) + weight);
  return [...sums].reduce((most, other) => (other[1] > most[1] ? other : most), [undefined, 0])[0];
}
