// Runs every check, the quick ones first, and stops at the first that fails.
import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { build } from './build.mjs';
import { root, setup, setupBrowser, setupTestTools } from './setup.mjs';

const results = path.join(root, '.cache/results');
const unit = path.join(results, 'unit.json');
const journeys = path.join(results, 'journeys.json');

setupTestTools();
setupBrowser();
setup();
rmSync(results, { recursive: true, force: true });
mkdirSync(results, { recursive: true });

check('Typen', 'node_modules/typescript/bin/tsc', ['--noEmit']);
check('Stil', 'node_modules/@biomejs/biome/bin/biome', ['check', '--diagnostic-level=error']);
check('Einzeltests', 'node_modules/vitest/vitest.mjs', ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${unit}`]);
console.log('\n— Bau —');
build();
check('Abläufe im Browser', 'node_modules/@playwright/test/cli.js', ['test', `--reporter=${process.env.CI ? 'line' : 'list'},json`], {
  PLAYWRIGHT_JSON_OUTPUT_FILE: journeys,
});
closing();

function check(name, script, args, env = {}) {
  console.log(`\n— ${name} —`);
  const { status } = spawnSync(process.execPath, [path.join(root, script), ...args], {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...env },
  });
  if (status === 0) return;
  console.log(`\n„${name}“ ist fehlgeschlagen.`);
  closing();
  process.exit(status ?? 1);
}

/** The one line that sums up both runners. */
function closing() {
  const units = read(unit);
  const { stats, suites = [] } = read(journeys);
  const passed = (units.numPassedTests ?? 0) + (stats ? stats.expected + stats.flaky : 0);
  const failed = (units.numFailedTests ?? 0) + (stats?.unexpected ?? 0);
  const skippedUnits = (units.testResults ?? [])
    .flatMap(file => file.assertionResults)
    .filter(({ status }) => /skipped|pending|todo/.test(status));
  const skipped = [...skippedUnits.map(({ fullName }) => fullName), ...suites.flatMap(skippedIn)];
  for (const name of skipped) console.log(`Übersprungen: ${name}`);
  for (const fault of suites.flatMap(faultsIn)) console.log(fault);
  console.log(`\n${passed} passed, ${failed} failed, ${skipped.length} skipped`);
}

/** The journeys of a file that did not run, each with its reason. */
function skippedIn({ specs = [], suites = [] }) {
  const own = specs.flatMap(({ title, tests }) =>
    tests
      .filter(({ status }) => status === 'skipped')
      .map(({ annotations }) => [title, annotations[0]?.description].filter(Boolean).join(' – ')),
  );
  return [...own, ...suites.flatMap(skippedIn)];
}

/** The journeys of a file that failed, also those that passed when they were repeated: each with its first error. */
function faultsIn({ specs = [], suites = [] }) {
  const own = specs.flatMap(({ title, file, line, tests }) =>
    tests
      .filter(({ status }) => status === 'unexpected' || status === 'flaky')
      .map(({ status, results }) => {
        const { error } = results.find(({ error }) => error) ?? {};
        const verdict = status === 'flaky' ? 'Erst im zweiten Anlauf bestanden' : 'Fehlgeschlagen';
        return `\n${verdict}: ${file}:${line} › ${title}\n${error?.message ?? ''}\n${error?.snippet ?? ''}`;
      }),
  );
  return [...own, ...suites.flatMap(faultsIn)];
}

function read(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return {};
  }
}
