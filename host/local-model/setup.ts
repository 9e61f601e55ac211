/** From a machine without Ollama to a model that answers, in one go. */
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { DEFAULT_LOCAL_OLLAMA_MODEL, explainPull, isTooOld, OLLAMA_FALLBACK_MODEL } from '../../lib/ollama';
import { reasonOf } from '../../lib/text';
import type { Warning } from '../runtime/window';
import { getInstalledOllamaModels, isOllamaRunning, pullOllamaModel } from './api';
import { getVerifiedOllamaConfig, type OllamaConfig } from './discovery';
import { installOllamaLinux, installOrRepairOllamaWindows } from './install';
import type { Machine, Report } from './machine';
import { newerThanOthers } from './places';
import type { OllamaServer } from './server';

/**
 * One object goes through every step of a run. The steps only read it, except for `newest`, which
 * renew() resets on this same object, so whoever keeps the object sees the change.
 */
export interface Setup {
  machine: Machine;
  server: OllamaServer;
  report: Report;
  dataFolder: string;
  /** A native box; true for its `risky` button. */
  ask(box: Warning): Promise<boolean>;
  open(address: string): Promise<void>;
  /** A model was refused because the present Ollama is too old. */
  newest?: boolean;
}

/**
 * In each box the `risky` button is the consent to the download or page and makes ask() resolve to
 * true; `safe` declines. `satisfies` checks the texts against Warning and still lets the compiler
 * know the three keys.
 */
const boxes = {
  mac: {
    title: 'Ollama unter macOS',
    message: 'Ollama ist auf diesem Mac noch nicht eingerichtet.',
    detail:
      'Die Tintenkate ist auch ohne Ollama nutzbar. Für die KI-Funktionen lade bitte Ollama für macOS von der offiziellen Webseite und starte es. Anschließend die Tintenkate neu öffnen.',
    risky: 'Ollama-Webseite öffnen',
    safe: 'Später',
    isOffer: true,
  },
  defaultModel: {
    title: 'Lokales Standardmodell einrichten',
    message: 'Qwen 3.5 9B für die Tintenkate installieren?',
    detail:
      'Das lokale Standardmodell wird über Ollama heruntergeladen (mehrere GB; Internet und freier Speicherplatz erforderlich). Bereits ausgewählte andere KI-Modelle bleiben erhalten.',
    risky: 'Qwen 3.5 9B installieren',
    safe: 'Später',
    isOffer: true,
  },
  secondModel: {
    title: 'Zweites lokales Modell',
    message: 'Mistral als zweites lokales Modell installieren?',
    detail:
      'Mistral (ca. 4 GB) wird nur geladen, wenn es noch nicht vorhanden ist. Es antwortet schneller als Qwen. Unter „System“ kannst du es einzelnen Aufgaben zuweisen.',
    risky: 'Mistral installieren',
    safe: 'Überspringen',
    isOffer: true,
  },
} satisfies Record<string, Warning>;

/**
 * Reached only when no server answers, no working binary was found and the platform isn't macOS,
 * so everything but win32 takes the Linux way.
 */
async function install({ machine, report }: Setup, { brokenCandidates }: OllamaConfig) {
  const isRepair = brokenCandidates.length > 0;
  if (isRepair) console.warn('[Ollama] Defekte oder unvollständige Ollama-Reste gefunden:', brokenCandidates);
  report.status(
    isRepair
      ? 'Alte oder beschädigte Ollama-Reste wurden gefunden. Ollama wird repariert bzw. neu installiert...'
      : 'Ollama ist noch nicht installiert.',
  );
  // On Linux the broken candidates only change the wording above; on Windows the installer gets
  // them as well. The early return also skips the success message below.
  if (machine.platform !== 'win32') return void (await installOllamaLinux(machine, report));
  await installOrRepairOllamaWindows(machine, report, brokenCandidates);
  report.status(isRepair ? 'Ollama wurde erfolgreich repariert und geprüft.' : 'Ollama wurde erfolgreich installiert und geprüft.');
}

/**
 * Does nothing when a server answers already. Otherwise it starts one, and on Windows a failed
 * start is followed by one repair and one more try. Without a binary there, a repair comes first
 * as well, so the worst case is two repairs and two starts before the error goes up.
 */
async function startServer({ machine, server, report }: Setup) {
  if (await isOllamaRunning(machine)) return report.status('Ollama-Server läuft bereits.');
  const canRepair = machine.platform === 'win32';
  // Not a constant: repair() replaces it, and the start that follows must use the binary of the
  // new installation. A second repair also gets the candidates that the first one returned.
  let config = await getVerifiedOllamaConfig(machine);
  const repair = async (why: string) => {
    report.status(why);
    config = await installOrRepairOllamaWindows(machine, report, config.brokenCandidates);
  };
  if (canRepair && !config.binary) await repair('Ollama wurde noch nicht korrekt erkannt. Starte Reparatur...');
  await server.ensureOllamaServer(config, report).catch(async error => {
    if (!canRepair) throw error;
    await repair('Ollama-Server konnte nicht gestartet werden. Führe einmalig eine Reparaturinstallation aus...');
    await server.ensureOllamaServer(config, report);
  });
  // A start that ended without an error isn't taken as proof; the server itself has to answer
  // before the run goes on to the models.
  if (!(await isOllamaRunning(machine)))
    throw new Error(
      'Ollama wurde installiert, aber der Server ist weiterhin nicht unter 127.0.0.1:11434 erreichbar. Starte den Rechner neu und klicke auf „Server starten“.',
    );
  report.status('Ollama ist installiert und der Server läuft.');
}

/**
 * The marker's existence is what offerDefaultModel() checks, not its text. If it can't be written,
 * the run goes on and the question simply comes again next time.
 */
async function rememberSkipping(marker: string) {
  try {
    await mkdir(path.dirname(marker), { recursive: true });
    await writeFile(marker, 'skipped\n');
  } catch (error) {
    console.warn('[Ollama] Überspringen-Einstellung konnte nicht gespeichert werden:', error);
  }
}

/** Puts the newest Ollama in the place of one that works but is too old for a model, and starts it. */
async function renew(setup: Setup) {
  const { machine, report, server } = setup;
  // Cleared before any work, so a renewal that fails isn't repeated merely because the flag is
  // still set.
  setup.newest = false;
  report.status('Dein Ollama ist für das gewünschte Modell zu alt. Die neueste Version wird installiert...');
  if (machine.platform === 'darwin') {
    // On macOS the renewal ends with an error in any case, since the author has to install by
    // hand. A page that fails to open must not hide that message.
    await setup.open(new URL('/download/mac', machine.site).href).catch(() => {});
    throw new Error('Dein Ollama ist zu alt. Installiere die neueste Version von der Webseite, die sich geöffnet hat.');
  }
  // The list of broken candidates is empty because the present Ollama works; it is only too old.
  if (machine.platform === 'win32') await installOrRepairOllamaWindows(machine, report, []);
  else {
    await installOllamaLinux(machine, report);
    // Comes after the installation, so a failed one leaves no such file behind.
    await writeFile(newerThanOthers(machine), '');
  }
  // startServer() returns at once while a server answers. Without this stop, the old version would
  // go on serving and the second download would be refused again.
  await server.stop();
  await startServer(setup);
}

/** Downloads a model; an Ollama that is too old for it is renewed first. */
async function pull(setup: Setup, name: string) {
  const load = () => pullOllamaModel(setup.machine, name, setup.report);
  await load().catch(async error => {
    // Only a refusal for age leads to a renewal, and only once: if the second load() fails too,
    // its error goes to the caller, whatever its kind.
    if (!isTooOld(error)) throw error;
    await renew(setup);
    await load();
  });
}

/** A failed download doesn't end the set-up; its sentence is the result. */
async function offerDefaultModel(setup: Setup, installed: string[]): Promise<string | undefined> {
  const { machine, report, dataFolder, ask } = setup;
  // The name is kept on disk between runs. Under another one, authors who have declined would be
  // asked again.
  const marker = path.join(dataFolder, 'qwen35-installation-uebersprungen.flag');
  // Checked before the marker, so a model that was installed by hand after skipping is still
  // reported as ready. `return void` yields undefined, which means that there is no notice.
  if (installed.includes(DEFAULT_LOCAL_OLLAMA_MODEL)) return void report.status('Qwen 3.5 9B ist bereits installiert und bereit.');
  if (machine.exists(marker)) return;
  if (!(await ask(boxes.defaultModel))) {
    // Only a refusal is remembered. A failed download leaves no marker, so the next run offers the
    // model again.
    await rememberSkipping(marker);
    return void report.status('Qwen 3.5 9B wurde übersprungen. Es kann später manuell installiert werden.');
  }
  try {
    report.status('Lade Qwen 3.5 9B über Ollama herunter...');
    await pull(setup, DEFAULT_LOCAL_OLLAMA_MODEL);
    // The list has to be fetched anew, as `installed` dates from before the download. The error
    // thrown here lands in the catch below and becomes the returned sentence like any other
    // failure.
    if (!(await getInstalledOllamaModels(machine)).includes(DEFAULT_LOCAL_OLLAMA_MODEL))
      throw new Error('Das heruntergeladene Modell wird von Ollama noch nicht in der Modellliste angezeigt.');
    report.status('Qwen 3.5 9B wurde erfolgreich installiert.');
  } catch (error) {
    console.warn('[Ollama] Qwen-Installation fehlgeschlagen:', error);
    const { reason, advice } = explainPull(error);
    const failure = `Qwen 3.5 9B konnte nicht installiert werden: ${reason} Du kannst es später in der KI-Zentrale installieren.`;
    report.status(failure);
    return `${failure}\n${advice}`;
  }
}

/**
 * Unlike the first offer, a refusal isn't stored, so the question returns in each run while the
 * model is missing. A failed download rejects and ends the whole run with an error.
 */
async function offerSecondModel(setup: Setup, installed: string[]) {
  const { report, ask } = setup;
  // Not every name that begins so: "mistral-nemo" is another model.
  if (installed.includes(OLLAMA_FALLBACK_MODEL)) return report.status('Mistral ist bereits installiert.');
  if (!(await ask(boxes.secondModel))) return report.status('Mistral-Installation wurde übersprungen.');
  report.status('Installiere Mistral...');
  await pull(setup, 'mistral').catch(error => {
    const { reason, advice } = explainPull(error);
    throw new Error(`${reason}\n${advice}`);
  });
}

/** Installs what is missing, starts the server and offers two models. `notice` is what remains undone although the run has ended normally. */
export async function checkAndSetupOllama(setup: Setup): Promise<{ notice?: string }> {
  // Example: on Linux with neither server nor binary, install() runs, then startServer(), then
  // both offers. With a binary but no server, only install() is left out. On macOS without either,
  // the run ends early with a notice.
  const { machine, report } = setup;
  const isRunning = await isOllamaRunning(machine);
  const config = await getVerifiedOllamaConfig(machine);
  // A server that answers is enough, even when no binary was found; nothing is installed then.
  if (isRunning) {
    report.status('Ollama-Server läuft bereits.');
    if (config.binary) report.status(`Funktionsfähige Ollama-Installation gefunden (${config.binary}).`);
  } else if (config.binary) report.status(`Ollama ist bereits installiert und wurde geprüft (${config.binary}).`);
  else if (machine.platform === 'darwin') {
    // Whether the author agrees, declines or the page fails to open, the result is the same notice
    // and no error.
    if (await setup.ask(boxes.mac)) await setup.open(new URL('/download/mac', machine.site).href).catch(() => {});
    const notice = 'Ollama unter macOS noch nicht eingerichtet. Tintenkate kann ohne KI weiterverwendet werden.';
    report.status(notice);
    return { notice };
  } else await install(setup, config);

  // renew() ends with startServer() itself, so after either branch a server answers and the models
  // can be listed.
  if (setup.newest) await renew(setup);
  else await startServer(setup);
  const installed = await getInstalledOllamaModels(machine).catch(error => {
    throw new Error(`${reasonOf(error)}\nKlicke auf „Server stoppen“ und dann erneut auf „Ollama installieren“.`);
  });
  const notice = await offerDefaultModel(setup, installed);
  await offerSecondModel(setup, installed);
  // An empty object means that nothing remained undone.
  return notice ? { notice } : {};
}
