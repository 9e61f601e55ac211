import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import { workKeys } from '../../lib/store/stored-keys';
import { openWork } from '../support/library';
import { expect } from '../support/studio';
import { raiseHand, type Shelf } from './restless-hand';

/** The works' ids, and the beginning of every word that belongs to them. The last one is long enough for chapter mode. */
const works = ['Ahorn', 'Birke', 'Zeder'];

const keyOf: Record<Shelf, (work: string) => string> = {
  text: workKeys.manuscript.key,
  version: workKeys.versions.key,
  cover: workKeys.cover.key,
  timeline: workKeys.timeline.key,
  research: workKeys.research.key,
};

/** Works on three books at once, by the chances of a seed, and remembers through every crash what the studio has confirmed. */
export class RestlessAuthor {
  /** Each as "<shelf> <word>". */
  readonly confirmed = new Set<string>();
  readonly #mixedPrompts: string[] = [];
  #round = 0;
  #page!: Page;

  constructor(private seed: number) {}

  #chance = () => (this.seed = (this.seed * 48_271) % 2_147_483_647) / 2_147_483_647;
  #oneOf = <T>(things: T[]) => things[Math.floor(this.#chance() * things.length)]!;

  async beginBooks(page: Page) {
    for (const work of works) {
      const paragraphs = `<p>Der Wind kam über ${work}X0X0X und blieb bis zum Abend im Schilf.</p>`.repeat(work === 'Zeder' ? 600 : 3);
      await openWork(page, work, [1, 2, 3].map(number => `<h2>Kapitel ${number}</h2>${paragraphs}`).join(''));
    }
    await page.evaluate(() => window.saveAllWorks!(window.loadAllWorks!().map(work => ({ ...work, title: `${work.id}X0X0X` }))));
  }

  /** Sits down at a studio that has just started. Either answer to its question about rescued text must keep what was confirmed. */
  async sitDown(page: Page) {
    this.#page = page;
    const answer = page.locator('#tintenkateRecoveryDecision button').nth(this.#oneOf([0, 1]));
    const isOpen = () => page.evaluate(() => window.TintenkateSession?.mayCapture());
    await expect.poll(async () => ((await answer.isVisible()) ? answer.click() : isOpen())).toBe(true);
    page.on('console', message => {
      const [kind, shelf, ...words] = message.text().split(' ');
      if (kind === 'vermischt') this.#mixedPrompts.push(message.text());
      if (kind === 'bestätigt') for (const word of words.filter(Boolean)) this.confirmed.add(`${shelf} ${word}`);
    });
    await page.evaluate(raiseHand, { works, round: ++this.#round });
  }

  /** Begins so many things, without waiting for any of them to end. */
  async fidget(steps: number) {
    const page = this.#page;
    const { tools, others } = await page.evaluate(() => ({ tools: window.hand.tools, others: window.hand.others }));
    const asked: string[] = [];
    for (let step = 0; step < steps; step++) {
      const deed = this.#oneOf([this.#oneOf(tools), this.#oneOf(tools), this.#oneOf(others), this.#oneOf(others), 'switch']);
      if (tools.includes(deed)) asked.push(deed);
      const taken = this.#oneOf(asked.slice(-4));
      await page.evaluate(
        ([deed, chance, taken]) => {
          window.hand.nod();
          if (taken) window.hand.accept(taken);
          void window.hand.do(deed, chance);
        },
        [deed, this.#chance(), taken] as const,
      );
      // Not to wait for anything: it only chooses the next moment.
      await sleep(this.#chance() ** 3 * 400);
    }
  }

  /** Fails when a confirmed word is gone, or any word stands in an entry of another work. */
  async checkStores() {
    const stores = await this.#page.evaluate(() => window.hand.stores());
    const lost = [...this.confirmed].filter(line => {
      const [shelf, word] = line.split(' ') as [Shelf, string];
      return !stores[keyOf[shelf](word.split('X')[0]!)]?.includes(word);
    });
    const astray = Object.entries(stores).flatMap(([key, text]) => {
      const owner = works.find(work => key.includes(work));
      const foreign = new RegExp(`(${works.filter(work => work !== owner).join('|')})X\\d+X\\d+X`, 'g');
      return owner ? [...new Set(text.match(foreign))].map(word => `${word} in ${key}`) : [];
    });
    expect({ lost, astray, mixedPrompts: this.#mixedPrompts }).toEqual({ lost: [], astray: [], mixedPrompts: [] });
  }

  /** Fails unless every work opens with its own confirmed words and no others. */
  async checkBooks() {
    for (const work of works) {
      const text = await this.#page.evaluate(async work => ((await window.openWorkById!(work)) ? window.fullText!() : ''), work);
      expect(works.filter(other => text.includes(`${other}X`))).toEqual([work]);
      expect([...this.confirmed].filter(line => line.startsWith(`text ${work}`) && !text.includes(line.slice(5)))).toEqual([]);
    }
  }
}
