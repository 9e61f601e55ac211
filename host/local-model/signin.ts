import { isOllamaRunning } from './api';
import { getVerifiedOllamaConfig } from './discovery';
import type { Machine } from './machine';
import { runProgram } from './programs';

/** The page to open by hand: none when the command has opened it itself, or names an address only in a complaint. */
function addressToOpen(output: string): string | undefined {
  if (/browser did not open|^Error/im.test(output)) return undefined;
  return /https?:\/\/\S+(?=\s)/.exec(output)?.[0].replace(/[)\].,]+$/, '');
}

/** Has Ollama sign the author in, in her browser. Resolves when the command has ended, or has run for a moment without complaint. */
export async function signIn(
  machine: Machine,
  open: (address: string) => Promise<void>,
): Promise<{ alreadySignedIn?: true; user?: string }> {
  const { binary, env } = await getVerifiedOllamaConfig(machine);
  if (!binary) throw new Error("Ollama ist noch nicht installiert. Bitte zuerst über 'Ollama installieren' einrichten.");
  if (!(await isOllamaRunning(machine)))
    throw new Error("Der Ollama-Server läuft noch nicht. Bitte zuerst über 'Server starten' aktivieren.");

  let heard = '';
  let isOpened = false;
  const hear = (output: string) => {
    heard = output;
    const address = addressToOpen(output);
    if (isOpened || !address) return;
    isOpened = true;
    open(address).catch(() => {});
  };
  const ended = runProgram(binary, ['signin'], env, hear).ended.then(({ code, output }) => {
    if (code !== 0) throw new Error(output || `Die Anmeldung endete mit Exit-Code ${code}.`);
    hear(`${output}\n`);
  });
  await Promise.race([ended, machine.pause(1500)]);
  const user = /already signed in as (?:user )?['"]?([^'"\s]+)/i.exec(heard)?.[1];
  return user ? { alreadySignedIn: true, user } : {};
}
