/** Puts Ollama on the machine: by its own installer on Windows, from its archive into the studio's folder on Linux. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, mkdir, rm, stat } from 'node:fs/promises';
import { reasonOf } from '../../lib/text';
import { type BrokenCandidate, getVerifiedOllamaConfig, type OllamaConfig, waitForOllamaBinary } from './discovery';
import { withDownload } from './download';
import type { Machine, Report } from './machine';
import { ownExecutable, ownFolder } from './places';
import { runProgram } from './programs';

/**
 * An empty list gives an empty string, so its heading disappears too. The leading line break lets
 * the result be appended directly to a sentence.
 */
const listed = (heading: string, lines: string[]) => (lines.length ? `\n${heading}\n${lines.join('\n')}` : '');

/** Runs the official installer, visibly, and waits for a working executable. With broken ones it speaks of a repair. */
export async function installOrRepairOllamaWindows(machine: Machine, report: Report, broken: BrokenCandidate[]): Promise<OllamaConfig> {
  // This changes only the wording; a repair downloads and runs the same installer.
  const isRepair = broken.length > 0;
  report.status(isRepair ? 'Lade aktuellen Ollama-Installer für die Reparatur herunter...' : 'Lade Ollama für Windows herunter...');
  const label = isRepair ? 'Ollama-Reparatur wird heruntergeladen...' : 'Ollama wird heruntergeladen...';
  const progress = (pct: number) => report.progress(pct, label);
  await withDownload(machine, 'OllamaSetup.exe', progress, async installer => {
    // `withDownload` has already compared the checksum by now. A failing `stat` is replaced by a
    // sentence that the author can understand.
    const { size } = await stat(installer).catch(() => Promise.reject(new Error('OllamaSetup.exe wurde nicht heruntergeladen.')));
    if (size < 1_048_576) throw new Error(`OllamaSetup.exe ist ungewöhnlich klein (${size} Bytes). Download vermutlich fehlgeschlagen.`);
    report.status(`Ollama-Installer wird ${isRepair ? 'zur Reparatur ' : ''}geöffnet. Bitte Installation abschließen...`);
    // The wait is needed because `withDownload` deletes the file as soon as this callback ends.
    // `once` rejects when the process emits `error`, so an installer that can't be started ends
    // the installation here. The exit code is only logged: whether it worked is decided by the
    // search below.
    const [code] = await once(spawn(installer, [], { env: machine.env, stdio: 'ignore' }), 'exit');
    console.log(`[Ollama] Installer beendet, Exit-Code: ${code}`);
  });
  // Looks at once, then up to 45 more times with a second's pause before each. The tests of the
  // executables add their own time to that.
  const config = await waitForOllamaBinary(machine, 45);
  if (config.binary) return config;
  // These come from the last look after the installer has ended, not from `broken`.
  const finds = config.brokenCandidates.map(({ path, error }) => `${path}: ${error}`);
  throw new Error(
    'Ollama wurde installiert/repariert, aber es wurde weiterhin keine funktionsfähige ollama.exe gefunden.' +
      `${listed('Geprüfte Pfade:', config.searchedPaths)}${listed('Defekte Funde:', finds)}` +
      '\nKlicke erneut auf „Ollama installieren“ und führe den Installer bis zum Ende aus.',
  );
}

/** Before gigabytes are loaded that nothing can unpack. */
async function needUnpacker({ env }: Machine) {
  // A rejected run counts as exit code 1, so both ways of failing lead to the same advice.
  const { code } = await runProgram('zstd', ['--version'], env).ended.catch(() => ({ code: 1 }));
  if (code === 0) return;
  throw new Error(
    'Zum Entpacken fehlt das Programm „zstd“. Installiere es über die Paketverwaltung deines Systems und klicke dann erneut auf „Ollama installieren“.',
  );
}

async function unpack(machine: Machine, archive: string) {
  // `tar` doesn't create the folder after `-C`, so the caller has to make it first. This `catch`
  // is for a run that rejects; a `tar` that ran and failed is handled by its exit code below.
  const { code, output } = await runProgram('tar', ['--zstd', '-xf', archive, '-C', ownFolder(machine)], machine.env).ended.catch(error => {
    throw new Error(`Ollama konnte nicht entpackt werden: ${reasonOf(error)}. Bitte prüfe, ob "tar" und "zstd" installiert sind.`);
  });
  if (code !== 0) {
    console.warn('[Ollama] Entpacken:', code, output);
    throw new Error(
      /no space left/i.test(output)
        ? 'Auf der Festplatte ist kein Platz mehr für Ollama. Schaffe einige Gigabyte Platz und klicke dann erneut auf „Ollama installieren“.'
        : 'Ollama ließ sich nicht entpacken. Bitte prüfe, ob "tar" und "zstd" auf dem Linux-System installiert sind.',
    );
  }
  // Also rejects when the archive has put no file at this path.
  await chmod(ownExecutable(machine), 0o755).catch(error => {
    throw new Error(`Ollama-Binary konnte nicht ausführbar gemacht werden: ${reasonOf(error)}`);
  });
}

/** Unpacks the archive into the studio's own folder, also when the system has an Ollama that doesn't work. */
export async function installOllamaLinux(machine: Machine, report: Report): Promise<OllamaConfig> {
  // Libraries of another version must not stay, nor half an installation, whose executable would pass the test.
  const clear = () => Promise.all(['bin', 'lib'].map(name => rm(`${ownFolder(machine)}/${name}`, { recursive: true, force: true })));
  await needUnpacker(machine);
  report.status('Lade Ollama für Linux herunter...');
  const progress = (pct: number) => report.progress(pct, 'Lade Ollama-Binaries herunter...');
  // Every architecture but `arm64` gets the `amd64` archive: `x64` leads to
  // `ollama-linux-amd64.tar.zst`.
  await withDownload(machine, `ollama-linux-${machine.arch === 'arm64' ? 'arm64' : 'amd64'}.tar.zst`, progress, async archive => {
    // Only now, with the archive checked, does the earlier installation go; a failed download
    // leaves it as it was.
    await clear();
    await mkdir(ownFolder(machine), { recursive: true });
    report.status('Entpacke Ollama...');
    // Clears first and then passes on the original error, so the author learns why unpacking
    // failed.
    await unpack(machine, archive).catch(error => clear().then(() => Promise.reject(error)));
  });
  // One look is enough here, since `tar` has ended by now.
  const config = await getVerifiedOllamaConfig(machine);
  if (config.binary) return config;
  throw new Error(
    'Ollama wurde für Linux entpackt, konnte aber nicht erfolgreich mit "ollama --version" geprüft werden. ' +
      'Installiere Ollama über die Paketverwaltung deines Systems.',
  );
}
