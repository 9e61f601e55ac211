/** The card of the local server: whether it runs, and the three buttons that ask the host for it. */
import type { DesktopOllama, Failed } from '../../host/published';
import { RequestGuard } from '../../lib/async/request-guard';
import { endsWithWindow } from '../../lib/long-work';
import { writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, setText } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import { installedLocalModels } from '../routing/local';
import { announceChange, log } from '../routing/news';
import { hasRelay } from '../routing/relay';
import { aiChoiceFor, aiTasks, isRelayRoute } from '../routing/routes';
import { endLogProgress, refreshModels, showLogProgress, takeNeedForNewest } from './models';
import { endPulls } from './pull';

const probes = new RequestGuard();

const nextSteps = {
  desktop: '„Ollama installieren“ richtet alles ein; ist das schon geschehen, genügt „Server starten“.',
  browser:
    'Aus dem Browser lässt sich Ollama weder installieren noch starten. Tu das in der Desktop-App und klicke dann hier auf „↻ Status prüfen“.',
};

/** Shows whether the server answers. While it doesn't, installing is the card's next step. */
export async function checkOllamaStatus() {
  const isNewest = probes.begin();
  const isRunning = !!(await installedLocalModels().catch(() => null));
  if (!isNewest()) return;
  byId('ollamaStatusDot')!.className = `status-dot ${isRunning ? 'running' : 'error'}`;
  setText('ollamaStatusText', isRunning ? 'Ollama läuft (Bereit)' : 'Ollama läuft nicht');
  setText('ollamaStatusDetail', isRunning ? 'Lokaler Dienst auf Port 11434 aktiv' : 'Auf Port 11434 antwortet kein Dienst');
  setText('ollamaNextStep', window.desktopOllama ? nextSteps.desktop : nextSteps.browser);
  byId('ollamaNextStep')!.hidden = isRunning;
  byId('installOllamaBtn')!.classList.toggle('tk-primary', !isRunning && !!window.desktopOllama);
}

/** Lets log and status follow the host's set-up, for an author who has put its window away. */
export function followSetup() {
  const setup = window.desktopSetup;
  setup?.onStatus(({ msg }) => {
    log(msg);
    void checkOllamaStatus();
  });
  setup?.onProgress(({ pct }) => showLogProgress(pct, `${pct} %`));
  setup?.onFinished(endLogProgress);
  setup?.onError(endLogProgress);
}

interface ServerRequest<Answer> {
  confirm?(): Promise<boolean | undefined>;
  busyText?: string;
  begun: string;
  send(host: DesktopOllama): Promise<(Answer & { ok: true }) | Failed>;
  done(answer: Answer): void;
  /** What stands before the reason, in the log and in the alert. Without the second something else tells the author. */
  failed: [logged: string, told?: string];
  afterwards(): unknown;
}

/** Answers a button that needs the host in a browser without one. */
export const tellDesktopOnly = () => nativeAlert('Diese Funktion ist nur in der Desktop-App verfügbar.');

/** The handler of a button that sends one request to the host. */
function asksHost<Answer>({ confirm, busyText, begun, send, done, failed, afterwards }: ServerRequest<Answer>) {
  return async (button: HTMLButtonElement) => {
    const host = window.desktopOllama;
    if (!host) return tellDesktopOnly();
    if (confirm && !(await confirm())) return;
    log(begun);
    const answer = await busy(button, busyText ?? null, () => send(host).catch((error): Failed => ({ ok: false, error: reasonOf(error) })));
    if (!answer) return;
    void checkOllamaStatus();
    void afterwards();
    if (answer.ok) return done(answer);
    const reason = answer.error || 'Unbekannter Fehler';
    log(failed[0] + reason);
    if (failed[1]) await nativeAlert(failed[1] + reason);
  };
}

/** A set-up changes no choice of the author's, also not the one that came with the program. */
async function tellWhoAnswers() {
  const isOnline = aiTasks.some(task => isRelayRoute(aiChoiceFor(task).route));
  if (!isOnline || !(await hasRelay())) return;
  log('Die Assistenten fragen weiter das Online-Modell. Das lokale weist du ihnen unter „KI-Spezialisten-Routing“ zu.');
}

export const installServer = asksHost<{ notice?: string }>({
  busyText: '⏳ Installiere…',
  begun: 'Starte Ollama-Installation …',
  async send(host) {
    const hasEnded = endsWithWindow(() => 'Einrichtung von Ollama und seinen Modellen');
    return host.install({ newest: takeNeedForNewest() }).finally(hasEnded);
  },
  done({ notice }) {
    if (notice) return void window.customAlert?.('Einrichtung nicht vollständig', notice, '⚠️', 'OLLAMA');
    // The server ends with the window, so tomorrow's questions would find none.
    writeText(studioKeys.autoStartOllama.name, 'true');
    byId<HTMLInputElement>('autoStartOllama')!.checked = true;
    log('✓ Ollama erfolgreich eingerichtet.');
    void tellWhoAnswers();
  },
  // The window of the set-up shows why.
  failed: ['❌ Installation fehlgeschlagen: '],
  afterwards: refreshModels,
});

export const startServer = asksHost<{ alreadyRunning?: true }>({
  begun: 'Starte lokalen Ollama-Server…',
  send: host => host.start(),
  done: ({ alreadyRunning }) => log(alreadyRunning ? 'Ollama läuft bereits.' : '✓ Ollama-Server gestartet.'),
  failed: ['❌ Start fehlgeschlagen: ', 'Server konnte nicht gestartet werden: '],
  afterwards: refreshModels,
});

const stopQuestion = 'Lokalen Ollama-Server wirklich stoppen? Aufgaben mit einem lokalen Modell sind danach nicht mehr verfügbar.';

export const stopServer = asksHost({
  confirm: async () => window.customConfirm?.('Ollama stoppen', stopQuestion, '🛑 Stoppen', 'Abbrechen', true, 'OLLAMA'),
  begun: 'Stoppe lokalen Ollama-Server…',
  send(host) {
    endPulls();
    return host.stop();
  },
  done: () => log('✓ Server gestoppt.'),
  failed: ['❌ Stoppen fehlgeschlagen: ', 'Server konnte nicht gestoppt werden: '],
  afterwards: announceChange,
});
