// Measures the studio against what this machine can do at best and prints a line for each figure. Exit code 1 when one is over its limit
// or could not be measured. `npm run bench -- start cover` runs only the measures with one of these words in their name.
// What is over its limit is measured up to twice more and the best figure counts: another program slows the studio for a moment, a fault always.
import { build } from './build.mjs';
import { run, setup, setupBrowser } from './setup.mjs';

/** A measure that takes longer waits for something that will not come. */
const patience = 120_000;
const attempts = 3;

setupBrowser();
setup();
build();
for (const mode of ['bench', 'bare-editor'])
  run('node_modules/vite/bin/vite.js', ['build', '--config', 'vite.bench.config.ts', '--mode', mode, '--logLevel', 'warn']);

// These need the packages that `setup` installs.
const { closeAll, inStudio } = await import('./bench/places.mjs');
const fromOutside = await Promise.all(['start', 'typing', 'scrolling', 'rest', 'desktop'].map(file => import(`./bench/${file}.mjs`)));

const inPage = await inStudio(page => page.evaluate(async () => Object.keys((await import('/bench.js')).measures)));
const measures = [
  ...fromOutside.flatMap(Object.entries).filter(([name]) => name.startsWith('measure')),
  ...inPage.map(name => [name, () => inStudio(page => page.evaluate(async name => (await import('/bench.js')).measures[name](), name))]),
];

const words = process.argv.slice(2).map(word => word.toLowerCase());
const chosen = measures.filter(([name]) => !words.length || words.some(word => name.toLowerCase().includes(word)));
await closeAll();
if (!chosen.length) fail(`Keine Messung heißt so. Es gibt: ${measures.map(([name]) => name.replace('measure', '')).join(', ')}`);
for (const [name, measure] of chosen) {
  try {
    for (const figure of await bestFigures(measure)) print(figure);
  } catch (error) {
    fail(`${name} ist fehlgeschlagen: ${error.message.split('\n')[0]}`);
  }
}

async function bestFigures(measure) {
  let best;
  for (let attempt = 0; attempt < attempts && !best?.every(isHeld); attempt++) {
    try {
      const figures = await inTime(measure());
      best = figures.map((figure, index) => (best?.[index].value < figure.value ? best[index] : figure));
    } finally {
      await closeAll();
    }
  }
  return best;
}

function inTime(work) {
  const late = new Promise((_, reject) => setTimeout(reject, patience, new Error('Keine Antwort.')).unref());
  return Promise.race([work, late]);
}

function fail(line) {
  process.exitCode = 1;
  console.log(`✗ ${line}`);
}

function isHeld({ value, limit }) {
  return value <= limit;
}

function print(measured) {
  const { name, value, limit, unit } = measured;
  const figure = number => number.toLocaleString('de-DE', { maximumFractionDigits: unit === 'ms' ? 0 : 2 });
  const line = `${name.padEnd(66)} ${figure(value).padStart(6)} ${unit.padEnd(2)} (höchstens ${figure(limit)})`;
  if (isHeld(measured)) console.log(`✓ ${line}`);
  else fail(line);
}
