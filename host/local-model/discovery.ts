/** Finds an Ollama that works: a file counts only after it has answered `--version`. */
import { reasonOf } from '../../lib/text';
import type { Machine } from './machine';
import { environmentFor, searchedPaths } from './places';
import { runProgram } from './programs';

export interface BrokenCandidate {
  path: string;
  error: string;
}

export interface OllamaConfig {
  /** The executable that passed the test, or null. */
  binary: string | null;
  /** The environment of every process that is started from it. */
  env: NodeJS.ProcessEnv;
  searchedPaths: string[];
  brokenCandidates: BrokenCandidate[];
}

/** Null when the executable works, else why it doesn't. */
export function testOllamaBinary(binary: string, env: NodeJS.ProcessEnv, timeLimit: number): Promise<string | null> {
  // It asks the server first and would hang with a server that hangs, so it is sent to a port where there is none.
  const { ended, kill } = runProgram(binary, ['--version'], { ...env, OLLAMA_HOST: '127.0.0.1:1' });
  return new Promise(resolve => {
    const timer = setTimeout(() => {
      kill();
      resolve('Zeitüberschreitung bei "ollama --version".');
    }, timeLimit);
    ended
      .then(({ code, output }) => (code === 0 ? null : `ollama --version endete mit Exit-Code ${code}${output && `: ${output}`}`))
      .catch(error => reasonOf(error) || 'Unbekannter Fehler')
      .then(resolve)
      .finally(() => clearTimeout(timer));
  });
}

/** Tests the executables that exist, one after the other, until one works. Never rejects. */
export async function getVerifiedOllamaConfig(machine: Machine): Promise<OllamaConfig> {
  const config: OllamaConfig = { binary: null, env: machine.env, searchedPaths: searchedPaths(machine), brokenCandidates: [] };
  for (const path of config.searchedPaths.filter(machine.exists)) {
    // An address that the author's system has set for Ollama would put the server where the page doesn't look.
    const env = { ...environmentFor(machine, path), OLLAMA_HOST: `127.0.0.1:${machine.port}` };
    const error = await testOllamaBinary(path, env, machine.limits.version);
    if (error === null) return { ...config, binary: path, env };
    config.brokenCandidates.push({ path, error });
  }
  return config;
}

/** Looks again every second, so many times at most, and answers what it found last. */
export async function waitForOllamaBinary(machine: Machine, maxSeconds: number): Promise<OllamaConfig> {
  let config = await getVerifiedOllamaConfig(machine);
  for (let waited = 0; !config.binary && waited < maxSeconds; waited++) {
    await machine.pause(1000);
    config = await getVerifiedOllamaConfig(machine);
  }
  return config;
}
