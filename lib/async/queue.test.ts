import { expect, test } from 'vitest';
import { KeyedQueue, Queue } from './queue';

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

test('writes keep their order, and one that fails stops only its own caller', async () => {
  const queue = new Queue();
  const order: string[] = [];
  const slow = queue.add(async () => {
    await wait(5);
    order.push('langsam');
  });
  const broken = queue.add(() => {
    throw new Error('voll');
  });
  const quick = queue.add(() => order.push('schnell'));
  await expect(broken).rejects.toThrow('voll');
  await Promise.all([slow, quick, queue.idle()]);
  expect(order).toEqual(['langsam', 'schnell']);
});

test('one key does not wait for another', async () => {
  const queue = new KeyedQueue();
  const order: string[] = [];
  await Promise.all([
    queue.add('a', async () => {
      await wait(10);
      order.push('a1');
    }),
    queue.add('a', () => order.push('a2')),
    queue.add('b', () => order.push('b')),
  ]);
  expect(order).toEqual(['b', 'a1', 'a2']);
});
