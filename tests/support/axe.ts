import { expect, type Page } from '@playwright/test';
import axe from 'axe-core';

/** Everything that axe-core finds in what is shown now: in the whole page, or `within` the elements of a selector. */
export async function accessibilityFindings(page: Page, within = 'html'): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source);
  return page.evaluate(async within => {
    const look = async () => {
      // Halfway through a fade the colours are others.
      const fades = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
      await Promise.allSettled(fades.map(({ finished }) => finished));
      const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(within, { resultTypes: ['violations'] });
      return violations.flatMap(({ id, nodes }) => nodes.map(({ target, failureSummary }) => `${id}: ${target}: ${failureSummary}`));
    };
    // A fade may also have begun meanwhile. What is a fault is one at the second look too.
    return (await look()).length ? look() : [];
  }, within);
}

/** Fails with those findings. */
export async function expectAccessible(page: Page, within = 'html') {
  expect(await accessibilityFindings(page, within)).toEqual([]);
}
