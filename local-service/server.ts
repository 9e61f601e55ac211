// Shows the studio in an ordinary browser. It listens on this machine only.
import { createServer } from 'node:http';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { service } from './service';

const port = Number(/--tintenkate-port=(\d+)/.exec(process.argv.join(' '))?.[1] ?? 8787);
const script = fileURLToPath(import.meta.url);
const folder = path.dirname(script);

console.log(`### TINTENKATE SERVER GELADEN ### ${script}`);
createServer(service(path.dirname(folder), path.join(folder, 'settings.json')))
  .once('error', (error: NodeJS.ErrnoException) => {
    const busy =
      `Der Anschluss ${port} ist belegt. Läuft die Tintenkate schon? Dann im Browser http://127.0.0.1:${port}/ öffnen. ` +
      `Sonst mit einem anderen starten, unter dem der Browser eine eigene Bibliothek hat: npm start -- --tintenkate-port=${port + 1}`;
    console.error(error.code === 'EADDRINUSE' ? busy : `Die Tintenkate konnte nicht starten: ${error.message}`);
    process.exitCode = 1;
  })
  .listen(port, '127.0.0.1', () => console.log(`Die Tintenkate läuft auf http://127.0.0.1:${port}/`));
