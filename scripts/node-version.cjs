// Ends every command of the project in one sentence on a Node.js that can't build the studio. Loaded first and kept in plain words:
// an old one can't even read the other scripts. What the build needs stands in `engines` too.
const [major, minor] = process.versions.node.split('.').map(Number);

if (major < 20 || major === 21 || (major === 20 && minor < 19) || (major === 22 && minor < 12)) {
  console.error(`Die Tintenkate braucht Node.js ab Version 22.12 (oder 20 ab 20.19); hier läuft ${process.version}.`);
  process.exit(1);
}
