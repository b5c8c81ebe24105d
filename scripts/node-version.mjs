// Comes first wherever Node is started: on an older one, the packages fail with messages of their own.
const [major, minor] = process.versions.node.split('.').map(Number);
const isEnough = major === 20 ? minor >= 19 : major > 22 || (major === 22 && minor >= 12);
if (!isEnough) {
  console.error(`Sorvena needs Node 22.12 or newer, or 20 from 20.19 on. This is ${process.versions.node}.`);
  process.exit(1);
}
